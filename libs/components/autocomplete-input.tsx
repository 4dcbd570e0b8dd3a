import { Input } from './input';
import { withAutocomplete } from './with-autocomplete';

export const AutoCompleteInput = withAutocomplete()(Input);
