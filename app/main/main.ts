/** The main window: its parts give themselves to each other as they load, then the program starts. */
import './main.css';
import 'libs/varn-state/translation-store';
import 'libs/varn-state/notifications-store';
import 'libs/legacy-serialiser/register';
import 'libs/varn-sidebar/sidebar-model';
import 'libs/varn-toolbar/toolbar-model';
import 'libs/window-manager/project-windows';
import { tellOfLeftFiles } from 'app/projects/left-files';
import { getProjectManager } from 'libs/varn-projects/project-manager-access';
import { UIStore } from 'libs/varn-state/ui-store';
import { setUIStore } from 'libs/varn-state/ui-store-access';
import { getWindowManager } from 'libs/window-manager/window-manager';
import { Settings } from 'luxon';
import { handleClosing } from './closing';
import { handleOpenedFiles } from './opened-files';
import { run } from './run';
import { tellOfSilentDrives } from './silent-drives';

// Else the first date of the window waits until the browser has worked this out.
Settings.defaultLocale = navigator.language;
setUIStore(new UIStore({ getProjectManager, getWindowManager }));
handleClosing();
handleOpenedFiles();
tellOfSilentDrives();
tellOfLeftFiles();

/** Fails when there is no window to show a failure in. */
export const started = run();
