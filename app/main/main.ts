import { getShell } from 'shell/page/current-shell';
import './main.css';

// Nothing is open that could be lost.
getShell().messages.on('end-session', () => getShell().destroy());
