export { makeRatesModel } from 'libs/components/rates-model';
