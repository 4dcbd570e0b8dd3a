/** The shipped waveforms are there before the first project is opened. */
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import { loadShippedWaveforms } from './shipped-waveforms';

export class ServiceImpl extends ServiceBase {
  async init(): Promise<void> {
    await loadShippedWaveforms();
  }
}

defineService(new ServiceImpl('Stimulator Waveforms'));
