/** For developers: tries out what users seldom do. */
import { kForDevelopersLabel, kMenuGroupPriorities } from 'app/support/menu-groups';
import { chunkDataDiscarder } from 'libs/chart-dataset/chunk';
import { defineService, ServiceBase } from 'libs/service-api';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { addVarnApi } from 'libs/varn-api';
import { queryFullProject } from 'libs/varn-project/project-interfaces';
import { getProjectManager } from 'libs/varn-projects/project-manager-access';
import { RecordMode } from 'libs/zorbel-sys/zorbel-enums';
import { reclaimWebGlChunks } from 'services/chart/pane/drawers/web-gl-buffers';
import { getShell } from 'shell/page/current-shell';
import { addTestDeviceToWorker } from './add-test-device-to-worker';
import { testDataCalculations } from './test-data-calculations';
import { thrashWebGLMemory } from './thrash-web-gl-memory';

/** Of the recording in the chart while it samples: each start records again. */
export function setRecordMode(isOn: boolean): void {
  // Each step may be absent: without a project manager, a project, a chart view or a recording the
  // result is undefined, and the call ends without effect. So the menu items can be clicked at any
  // time.
  const recording = queryFullProject(getProjectManager()?.activeProject)?.activeChartView?.recording;
  // The cast names just the one field that is set here, and leaves it optional.
  const deviceManager = recording?.deviceManager as { recordMode?: RecordMode } | undefined;
  if (deviceManager) deviceManager.recordMode = isOn ? RecordMode.kRecord : RecordMode.kMonitor;
}

export class ServiceImpl extends ServiceBase {
  getMenu(): MenuItemTemplate[] {
    // The order matters to the test, which takes the first two items as monitor and record.
    const submenu: MenuItemTemplate[] = [
      { label: 'Monitor mode', click: () => setRecordMode(false) },
      { label: 'Record mode', click: () => setRecordMode(true) },
      { label: 'Thrash &WebGl Memory', click: thrashWebGLMemory },
      { label: 'Crash &Tarvix', click: () => getShell().messages.send('crash-page') },
      { label: 'Reclaim &data chunks', click: () => chunkDataDiscarder.reclaimBlocksForTesting() },
      { label: 'Reclaim webGl &chunks', click: reclaimWebGlChunks },
      { label: 'Add TestDevice to Worker', click: addTestDeviceToWorker },
    ];
    // Three levels deep: the group for developers holds "Diagnostics", and that holds the items.
    // Whoever looks for an item has to go through `submenu` twice.
    return [
      {
        label: kForDevelopersLabel,
        priority: kMenuGroupPriorities.kGroupForDevelopers,
        submenu: [{ label: 'Diagnostics', submenu }],
      },
    ];
  }
}

// Runs on import, so a module that loads this one just for `ServiceImpl` or `setRecordMode`
// defines the service as well.
defineService(new ServiceImpl('Dev Checks'));
// No menu has it: it is started from the developer console, where it answers.
if (globalThis.window) addVarnApi({ name: 'testDataCalculations', api: testDataCalculations });
