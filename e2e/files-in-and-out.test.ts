/*
 * Records once, sends the data out in several file formats, and brings it back by menu, drop and a
 * second program start. The contents of the first recording are read from the models as plain
 * values, and later copies must equal them. Projects, file names and open dialogs carry over from
 * step to step, so the numbered names such as 'Recording 1 (1)' hold only in this order.
 */
import fs from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { type App, runProgram, startApp } from './harness';
import { dropFiles } from './short-recording';

const kChart = `__varn.project.getProjectModelById('Chart')`;
const kLeaveExport = 'Continue with the current project';
const kChartView = `${kChart}.chartView`;

const projectFolder = (app: App, name: string): string => path.join(app.documents, 'Varnel Tarvix', 'Projects', name);

/**
 * The title and the loaded project are awaited first, then the end of the project manager's work,
 * so that callers do not act on a project that is still being switched.
 */
async function seeProject(app: App, name: string): Promise<void> {
  await app.page.waitForFunction(`document.title === ${JSON.stringify(`${name} - Varnel Tarvix`)} && __varn.project`);
  await app.page.waitForFunction(`!__varn.projectManager.projectBusy`);
}

/** What a copy of a recording has to bring along. */
interface Contents {
  /**
   * Lengths and positions are compared as numbers, so a copy has to match to the tick.
   */
  blocks: number[];
  signals: string[];
  regions: unknown[];
  annotations: number[];
}
const describeRecording = (app: App, id: string) =>
  app.page.evaluate(`(() => {
    const { dataset } = __varn.project.recordings.get(${JSON.stringify(id)});
    return {
      blocks: [...dataset.blockLengths],
      signals: dataset.signals.all.map(signal => signal.name),
      regions: dataset.regions.items.map(region => [region.type, region.leftTickPos.offsetInBlock, region.rightTickPos.offsetInBlock]),
      annotations: [...dataset.annotations.unwrap().state.items.values()].map(({ tickPos }) => tickPos.offsetInBlock),
    };
  })()`) as Promise<Contents>;

/** The path bar finds the folder and takes the name; the button saves. */
async function saveAs(app: App, file: string): Promise<void> {
  await app.chooseFile(file);
  const fields = `[...document.querySelectorAll('[data-dialog] input')]`;
  // Saving before the field shows the new name could write under the old one. Only the last part
  // of the path is looked for, as the folder is not part of the name.
  await app.page.waitForFunction(`${fields}.some(({ value }) => value === ${JSON.stringify(path.basename(file))})`);
  await app.answer('Save');
}

/** The dialogs that follow an export or an import, until the user leaves them. */
async function seeOutcome(app: App, title: string, button = 'Continue'): Promise<void> {
  await app.seeText(title);
  // The picture's name comes from the title: 'Export complete' becomes 'files-export-complete'.
  await app.picture(`files-${title.toLowerCase().replaceAll(' ', '-')}`);
  await app.click(button, 'button');
  // Waiting for the title to go matters because the next dialog often has the same one, and the
  // old dialog would be mistaken for it.
  await app.loseText(title);
}

test('data leaves the project as files, and recordings and whole projects come back in', async () => {
  const app = await startApp();
  await app.page.setViewport({ width: 1400, height: 900 });
  await app.page.waitForFunction(`${kChartView}?.recording.canSample`);
  await app.menu('Commands', 'Start Recording');
  await app.page.waitForFunction(`${kChartView}.main.scrollable.blockPixelMap.recordingBlockTicks > 1000`);
  // Pressed between 1000 and 3000 ticks, so the annotation expected later lies inside the
  // recording and not at its edge.
  await app.press('F4');
  await app.page.waitForFunction(`${kChartView}.main.scrollable.blockPixelMap.recordingBlockTicks > 3000`);
  await app.menu('Commands', 'Stop Recording');
  await app.page.waitForFunction(`${kChartView}.recording.idle`);
  const out = (name: string) => path.join(app.data, name);

  // A selection, which becomes a region too.
  const container = await app.page.waitForSelector('[data-testid="interactive-lane-elements-container"]');
  const lanes = await container!.boundingBox();
  const { mouse } = app.page;
  await mouse.move(lanes!.x + 100, lanes!.y + 60);
  await mouse.down();
  await mouse.move(lanes!.x + 300, lanes!.y + 60, { steps: 4 });
  await mouse.up();
  await app.menu('File', 'Export', 'Export Selection...');
  // The same selection is exported twice, and the extension in the chosen name decides the format.
  await saveAs(app, out('part.txt'));
  await seeOutcome(app, 'Export complete', kLeaveExport);
  await app.menu('File', 'Export', 'Export Selection...');
  await saveAs(app, out('part.HDF5'));
  await seeOutcome(app, 'Export complete', kLeaveExport);
  expect(fs.readFileSync(out('part.txt'), 'utf8').split('\n').length).toBeGreaterThan(100);
  // The signature of an HDF5 file starts with a byte that is not text, followed by these three
  // letters, hence the range from 1 to 4.
  expect(fs.readFileSync(out('part.HDF5')).subarray(1, 4).toString()).toBe('HDF');
  // At 200 the pointer is in the middle of the selection, which runs from 100 to 300.
  await mouse.click(lanes!.x + 200, lanes!.y + 60, { button: 'right' });
  await app.click('Create a new region for current selection of type: New type');
  await app.find('Region type', 'combobox');
  await app.type('Contraction');
  await app.press('Enter');
  const original = 'Recordings/Recording 1.vtxrec';
  await app.until(async () => (await describeRecording(app, original)).regions.length === 1, 'the region');
  await app.menu('File', 'Export', 'Export All Regions...');
  // No extension is given here, yet the file is expected with .HDF5 added.
  await saveAs(app, out('regions'));
  await seeOutcome(app, 'Export complete', kLeaveExport);
  expect(fs.existsSync(out('regions.HDF5'))).toBe(true);

  // The whole recording, and the whole project.
  await app.menu('File', 'Export', 'Export Recording...');
  await saveAs(app, out('Rat.qelcht'));
  // No closing dialog is awaited for this format, so the file itself is the sign that the export
  // got somewhere.
  await app.until(() => fs.existsSync(out('Rat.qelcht')), 'the exported recording');
  await app.menu('File', 'Export', 'Export Recording...');
  await saveAs(app, out('Rat.HDF5'));
  await seeOutcome(app, 'Export complete', kLeaveExport);
  expect(fs.existsSync(out('Rat.HDF5'))).toBe(true);
  await app.menu('File', 'Export', 'Export Project...');
  await saveAs(app, out('Study.vtxpak'));
  await seeOutcome(app, 'Export complete', kLeaveExport);
  const recorded = await describeRecording(app, original);
  // Makes sure that there is one annotation and one region to compare. If both lists were empty,
  // equal copies would prove nothing about them.
  expect(recorded).toMatchObject({ annotations: [expect.any(Number)], regions: [expect.anything()] });

  // Into another project: by the menu, by a drop, and opened from outside.
  await app.menu('File', 'New Project');
  await seeProject(app, 'Untitled project 2');
  // This path leads into the first project's folder, although the second project is now open.
  const source = path.join(projectFolder(app, 'Untitled project 1'), original);
  await app.menu('File', 'Import', 'Import Recording...');
  await app.chooseFile(out('Rat.qelcht'));
  await seeOutcome(app, 'Copy complete');
  expect(await describeRecording(app, 'Recordings/Rat.vtxrec')).toEqual(recorded);
  await dropFiles(app, source);
  await app.seeText('The project folder already has a file named "Recording 1.vtxrec"');
  await seeOutcome(app, 'Add the recording into the current project?', 'Add Recording');
  // This dialog is left open on purpose: the files opened next have to arrive while it is still
  // showing.
  await app.seeText('Copy complete');
  expect(await describeRecording(app, 'Recordings/Recording 1 (1).vtxrec')).toEqual(recorded);
  // Two at once, under a dialog: each waits until the user is done with what came before it.
  fs.copyFileSync(source, out('Mouse.vtxrec'));
  // A second start with the same data folder passes two recordings to the program that is already
  // running.
  await runProgram(['--headless', `--data=${app.data}`, source, out('Mouse.vtxrec')]);
  // Closes the dialog left over from the drop. Only then does the question about the first of the
  // two files appear.
  await seeOutcome(app, 'Copy complete');
  await app.seeText('Switch project');
  await seeOutcome(app, 'Add the recording into the current project?', 'Add Recording');
  await seeOutcome(app, 'Copy complete');
  // The name is now taken twice, by the project's own recording and by the dropped copy, so this
  // one gets (2).
  expect(await describeRecording(app, 'Recordings/Recording 1 (2).vtxrec')).toEqual(recorded);
  await seeOutcome(app, 'Add the recording into the current project?', 'Add Recording');
  await seeOutcome(app, 'Copy complete');
  expect(await describeRecording(app, 'Recordings/Mouse.vtxrec')).toEqual(recorded);

  // What is damaged leaves nothing behind.
  fs.writeFileSync(out('Broken.vtxrec'), fs.readFileSync(source).subarray(0, 5000));
  const folder = path.join(projectFolder(app, 'Untitled project 2'), 'Recordings');
  // The list is taken after the earlier imports. Comparing it with the folder after the failure
  // would reveal a partial copy of the file that was cut to 5000 bytes.
  const before = fs.readdirSync(folder);
  await app.menu('File', 'Import', 'Import Recording...');
  await app.chooseFile(out('Broken.vtxrec'));
  await app.seeText('Could not add Broken.vtxrec to the project');
  await seeOutcome(app, 'Copy error');
  expect(fs.readdirSync(folder)).toEqual(before);

  // The project comes back as another one.
  await dropFiles(app, out('Study.vtxpak'));
  await app.click('Import project', 'button');
  await seeOutcome(app, 'The project was imported');
  // The imported project is named after the package file, not after the project it was exported
  // from.
  await seeProject(app, 'Study');
  // Inside the new project the recording keeps its relative path, so the same id finds it again.
  expect(await describeRecording(app, original)).toEqual(recorded);
});
