import { configure } from 'mobx';

// Models also change outside actions: loading, engine events and user actions batch their own changes.
configure({ enforceActions: 'never' });
