import { type PathRules, pathRulesOf } from 'libs/file-utility/path';
import { NewestWish } from 'libs/varn-effects/newest-wish';
import { action, actionBound, computed, observable, observableRef, runInAction } from 'mobx';
import type { Entry, Host, Path } from 'shell/host/host';
import type { FileDialog } from 'shell/page/shell';
import {
  allFiles,
  type FileFilter,
  matchesFilter,
  nameTrouble,
  readProposal,
  underOtherFilter,
  withExtension,
} from './file-rules';
import { getProjectPlace } from './project-place';

export interface FileDialogRequest extends FileDialog {
  purpose: 'open' | 'save';
  multiple?: boolean;
  buttonLabel?: string;
}

export interface FileChoice {
  folder: Path;
  paths: Path[];
}

export type SortKey = 'name' | 'size' | 'modified';
export interface Place {
  name: string;
  path: Path;
  kind: 'folder' | 'drive' | 'project';
}

const naturalOrder = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });

/** What a file dialog shows and does: the folder it is in, the chosen entries, the name to save under. */
export class FileDialogModel {
  readonly path: PathRules;
  readonly filters: readonly FileFilter[];
  /** Absent until the first folder could be read or has failed. */
  @observable accessor folder: Path | undefined;
  @observableRef accessor entries: readonly Entry[] = [];
  /** Why the folder shows nothing. */
  @observable accessor folderTrouble: string | undefined;
  @observable accessor isReading = false;
  @observableRef accessor places: readonly Place[] = [];
  @observable accessor showsHidden = false;
  @observableRef accessor order: { by: SortKey; descending: boolean } = { by: 'name', descending: false };
  @observableRef accessor filter: FileFilter;
  @observableRef accessor selected: ReadonlySet<string> = new Set();
  /** The entry that the arrow keys move on from. */
  @observable accessor current: string | undefined;
  /** To save under. */
  @observable accessor name = '';
  /** A file that would be replaced: the user is being asked. */
  @observable accessor doubtful: string | undefined;
  /** What only the drive could tell about the typed name. */
  @observable accessor refusal: string | undefined;
  private readonly proposal: ReturnType<typeof readProposal>;
  private anchor: string | undefined;
  private readonly readings = new NewestWish();

  constructor(
    readonly request: FileDialogRequest,
    private readonly host: Host,
    private readonly lastFolder: Path | undefined,
    private readonly answer: (choice: FileChoice | undefined) => void,
  ) {
    this.path = pathRulesOf(host.facts.system);
    this.filters = request.filters?.length ? request.filters : [allFiles];
    this.filter = this.filters[0] ?? allFiles;
    this.proposal = readProposal(request.defaultPath, this.path);
    if (this.isSaving) this.name = this.proposal.name ?? '';
  }

  get isSaving(): boolean {
    return this.request.purpose === 'save';
  }

  /** Shows the first folder that can be read of those the dialog should begin in. */
  async begin(): Promise<void> {
    void this.findPlaces();
    const { folder } = this.proposal;
    // To open, the proposal may be a folder itself.
    const whole = folder !== undefined && !this.isSaving ? this.request.defaultPath : undefined;
    for (const candidate of [whole, folder, this.lastFolder])
      if (candidate !== undefined && (await this.show(candidate))) return;
    await this.goTo(this.host.facts.documents);
  }

  private async findPlaces(): Promise<void> {
    const found = await this.host.places().catch(() => []);
    const projects = this.path.join(this.host.facts.documents, 'Varnel Tarvix', 'Projects');
    const hasProjects = await this.host.browse(projects).then(
      () => true,
      () => false,
    );
    const open = getProjectPlace();
    const [documents, ...others] = found.map((place): Place => place);
    const places: (Place | undefined | false)[] = [
      documents,
      hasProjects && { name: 'Projects', path: projects, kind: 'project' },
      open !== undefined && { name: this.path.basename(open), path: open, kind: 'project' },
      ...others,
    ];
    runInAction(() => {
      this.places = places.filter(place => !!place);
    });
  }

  /** Reads the folder and shows it; when it cannot be read nothing changes and the answer is false. */
  private async show(folder: Path, select?: string): Promise<boolean> {
    const reading = this.readings.begin();
    this.setReading(true);
    try {
      const entries = await this.host.browse(folder);
      if (reading.isNewest) this.enter(folder, entries, undefined, select);
      return true;
    } catch {
      return false;
    } finally {
      if (reading.isNewest) this.setReading(false);
    }
  }

  /** Goes to the folder even if it cannot be read: the list says why. */
  @actionBound
  async goTo(folder: Path, select?: string): Promise<void> {
    const reading = this.readings.begin();
    this.isReading = true;
    let entries: Entry[] = [];
    let trouble: string | undefined;
    try {
      entries = await this.host.browse(folder);
    } catch (error) {
      trouble = troubleText(error);
    }
    if (!reading.isNewest) return; // the user has gone elsewhere since
    this.enter(folder, entries, trouble, select);
    this.setReading(false);
  }

  @action
  private enter(folder: Path, entries: readonly Entry[], trouble: string | undefined, select?: string): void {
    this.folder = folder;
    this.entries = entries;
    this.folderTrouble = trouble;
    this.selected = new Set(select === undefined ? [] : [select]);
    this.current = select;
    this.anchor = select;
  }

  @action
  private setReading(isReading: boolean): void {
    this.isReading = isReading;
  }

  @actionBound
  async goUp(): Promise<void> {
    if (this.folder === undefined) return;
    const parent = this.path.dirname(this.folder);
    if (parent !== this.folder) await this.goTo(parent, this.path.basename(this.folder));
  }

  /** The shown folder and those around it, the drive first. */
  @computed
  get crumbs(): { name: string; path: Path }[] {
    const crumbs: { name: string; path: Path }[] = [];
    for (let at = this.folder; at !== undefined; ) {
      const parent = this.path.dirname(at);
      crumbs.unshift({ name: this.path.basename(at) || at, path: at });
      at = parent === at ? undefined : parent;
    }
    return crumbs;
  }

  /** What the list shows: folders first, then the files of the chosen filter. */
  @computed
  get rows(): readonly Entry[] {
    const { by, descending } = this.order;
    const direction = descending ? -1 : 1;
    return this.entries
      .filter(entry => this.showsHidden || !entry.name.startsWith('.'))
      .filter(entry => entry.kind === 'folder' || (entry.kind === 'file' && matchesFilter(entry.name, this.filter)))
      .sort((one, other) => {
        if (one.kind !== other.kind) return one.kind === 'folder' ? -1 : 1;
        const difference = by === 'name' ? 0 : (one[by] ?? 0) - (other[by] ?? 0);
        // The sizes of folders say nothing.
        if (difference !== 0 && !(by === 'size' && one.kind === 'folder')) return difference * direction;
        return naturalOrder.compare(one.name, other.name) * (by === 'name' ? direction : 1);
      });
  }

  @actionBound
  sortBy(by: SortKey): void {
    this.order = { by, descending: this.order.by === by && !this.order.descending };
  }

  @actionBound
  toggleHidden(): void {
    this.showsHidden = !this.showsHidden;
  }

  @actionBound
  chooseFilter(filter: FileFilter): void {
    this.name = underOtherFilter(this.name, this.filter, filter);
    this.filter = filter;
    this.selected = new Set();
  }

  // ---- the selection --------------------------------------------------------------------------

  /** A click or a step of the arrow keys; `how` as Ctrl and Shift have it where several files may be chosen. */
  @actionBound
  select(name: string, how: 'alone' | 'also' | 'upTo' = 'alone'): void {
    const entry = this.rows.find(row => row.name === name);
    if (!entry) return;
    this.current = name;
    const several = this.request.multiple && !this.isSaving;
    if (several && how === 'also' && entry.kind === 'file') {
      const files = new Set(this.selectedFiles);
      if (!files.delete(name)) files.add(name);
      this.selected = files;
      this.anchor = name;
      return;
    }
    if (several && how === 'upTo') {
      const from = Math.max(
        0,
        this.rows.findIndex(row => row.name === this.anchor),
      );
      const to = this.rows.indexOf(entry);
      const range = this.rows.slice(Math.min(from, to), Math.max(from, to) + 1);
      this.selected = new Set(range.filter(row => row.kind === 'file').map(row => row.name));
      return;
    }
    this.selected = new Set([name]);
    this.anchor = name;
    if (this.isSaving && entry.kind === 'file') this.setName(name);
  }

  @actionBound
  selectAll(): void {
    if (!this.request.multiple || this.isSaving) return;
    this.selected = new Set(this.rows.filter(row => row.kind === 'file').map(row => row.name));
  }

  move(steps: number, how: 'alone' | 'upTo'): void {
    const at = this.rows.findIndex(row => row.name === this.current);
    const from = at < 0 && steps < 0 ? this.rows.length : at;
    const target = this.rows[Math.min(Math.max(from + steps, 0), this.rows.length - 1)];
    if (target) this.select(target.name, how);
  }

  /** Selects the next entry that begins with what was typed. */
  findByStart(typed: string): void {
    const start = typed.toLowerCase();
    const at = Math.max(
      0,
      this.rows.findIndex(row => row.name === this.current),
    );
    // A first letter steps on to the next match; more letters keep the entry while it still fits.
    const from = at + (typed.length === 1 ? 1 : 0);
    const inTurn = [...this.rows.slice(from), ...this.rows.slice(0, from)];
    const match = inTurn.find(row => row.name.toLowerCase().startsWith(start));
    if (match) this.select(match.name);
  }

  private get selectedFiles(): string[] {
    return this.rows.filter(row => row.kind === 'file' && this.selected.has(row.name)).map(row => row.name);
  }

  private get selectedFolder(): string | undefined {
    const only = this.selected.size === 1 ? this.rows.find(row => this.selected.has(row.name)) : undefined;
    return only?.kind === 'folder' ? only.name : undefined;
  }

  // ---- the answer -----------------------------------------------------------------------------

  @actionBound
  setName(name: string): void {
    this.name = name;
    this.refusal = undefined;
  }

  /** The full name under which the file would be saved. */
  @computed
  get finalName(): string {
    const others = { name: '', extensions: this.request.otherExtensions ?? [] };
    return withExtension(this.name.trim(), [...this.filters, others], this.filter);
  }

  @computed
  get nameTrouble(): string | undefined {
    if (!this.isSaving || this.name.trim() === '' || this.folder === undefined) return undefined;
    return this.refusal ?? nameTrouble(this.finalName, this.folder);
  }

  /** Why the main button does nothing now; `undefined` when it does something. */
  @computed
  get obstacle(): string | undefined {
    if (this.folder === undefined) return 'The folder is being read.';
    if (!this.isSaving) return this.selected.size > 0 ? undefined : 'Choose a file first.';
    if (this.folderTrouble) return 'This folder cannot be read.';
    if (this.name.trim() === '') return 'Type a name first.';
    return this.nameTrouble;
  }

  /** The main button, Enter or a double click: opens a folder, else answers with the chosen files or the typed name. */
  @actionBound
  async accept(from: 'list' | 'button' = 'button'): Promise<void> {
    const { folder, selectedFolder } = this;
    if (folder === undefined) return;
    if (selectedFolder !== undefined && (from === 'list' || !this.isSaving))
      return this.goTo(this.path.join(folder, selectedFolder));
    if (this.obstacle !== undefined) return;
    if (!this.isSaving) return this.finish(this.selectedFiles);
    const name = this.finalName;
    const existing = await this.findExisting(folder, name);
    if (existing === undefined) return this.finish([name]);
    runInAction(() => {
      if (existing === 'folder') this.refusal = 'A folder has this name already.';
      else this.doubtful = name;
    });
  }

  /** The list may be old, and asking for one path could stop the page on a slow drive: so the folder is read again. */
  private async findExisting(folder: Path, name: string): Promise<'file' | 'folder' | undefined> {
    const entries = await this.host.browse(folder).catch(() => this.entries);
    const plain = (text: string) => text.normalize('NFC').toLowerCase();
    const alike = entries.filter(entry => plain(entry.name) === plain(name));
    const same = alike.find(entry => entry.name === name);
    if (same) return same.kind === 'folder' ? 'folder' : 'file';
    if (alike.length === 0) return undefined;
    // Only the drive knows whether names that differ in case are one name.
    const status = this.host.status(this.path.join(folder, name));
    return status && (status.kind === 'folder' ? 'folder' : 'file');
  }

  @actionBound
  settleDoubt(replace: boolean): void {
    const name = this.doubtful;
    this.doubtful = undefined;
    if (replace && name !== undefined) this.finish([name]);
  }

  private finish(names: readonly string[]): void {
    const { folder } = this;
    if (folder === undefined || names.length === 0) return;
    this.answer({ folder, paths: names.map(name => this.path.join(folder, name)) });
  }

  @actionBound
  cancel(): void {
    this.answer(undefined);
  }

  // ---- typed paths and new folders ------------------------------------------------------------

  /** "~" is the home folder, and what does not begin at a drive begins at the shown folder. */
  private resolve(typed: string): Path {
    const home = this.host.facts.environment.HOME ?? this.path.dirname(this.host.facts.documents);
    const text = typed.trim().replace(/^~(?=$|[\\/])/, () => home);
    // "C:" alone is the drive's current folder, which a page does not have.
    const whole = /^[a-z]:$/i.test(text) ? `${text}\\` : text;
    return this.path.resolve(this.folder ?? home, whole);
  }

  /** Goes to the typed folder, or takes the typed file as the choice. Answers why neither is possible. */
  async acceptPath(typed: string): Promise<string | undefined> {
    const target = this.resolve(typed);
    if (await this.show(target)) return undefined;
    const folder = this.path.dirname(target);
    const name = this.path.basename(target);
    let entries: readonly Entry[];
    try {
      entries = await this.host.browse(folder);
    } catch (error) {
      return `${folder}: ${troubleText(error)}`;
    }
    const entry = entries.find(candidate => candidate.name === name);
    if (entry?.kind === 'folder') {
      await this.goTo(target); // it exists but cannot be read: the list says why
      return undefined;
    }
    if (this.isSaving) {
      this.enter(folder, entries, undefined);
      this.setName(name);
      return undefined;
    }
    if (entry?.kind !== 'file') return `There is no file “${name}” in ${folder}.`;
    this.answer({ folder, paths: [target] });
    return undefined;
  }

  /** Paths that continue the typed one. */
  async complete(typed: string): Promise<string[]> {
    const [, before, begun = ''] = /^(.*[\\/])([^\\/]*)$/s.exec(typed) ?? [];
    if (before === undefined) return [];
    const entries = await this.host.browse(this.resolve(before)).catch(() => []);
    return entries
      .filter(({ name }) => name.toLowerCase().startsWith(begun.toLowerCase()) && (begun !== '' || name[0] !== '.'))
      .filter(({ kind, name }) => kind === 'folder' || (kind === 'file' && matchesFilter(name, this.filter)))
      .sort((one, other) => naturalOrder.compare(one.name, other.name))
      .slice(0, 100)
      .map(({ kind, name }) => `${before}${name}${kind === 'folder' ? this.path.sep : ''}`);
  }

  /** Makes the folder and goes there. Answers why it could not be made. */
  async makeFolder(typed: string): Promise<string | undefined> {
    const name = typed.trim();
    const { folder } = this;
    if (folder === undefined || name === '') return 'Type a name first.';
    const trouble = nameTrouble(name, folder);
    if (trouble) return trouble;
    const made = this.path.join(folder, name);
    try {
      this.host.makeFolder(made);
    } catch (error) {
      return troubleText(error, `“${name}” exists already.`);
    }
    await this.goTo(made);
    return undefined;
  }
}

function troubleText(error: unknown, existing = 'It exists already.'): string {
  switch ((error as { code?: string }).code) {
    case 'EACCES':
    case 'EPERM':
      return 'You have no right to do this here.';
    case 'ENOENT':
      return 'This folder does not exist any more.';
    case 'ENOTDIR':
      return 'This is not a folder.';
    case 'EEXIST':
      return existing;
    case 'ENOSPC':
      return 'The drive is full.';
    case 'EROFS':
      return 'This drive cannot be written to.';
    default:
      return error instanceof Error ? error.message : String(error);
  }
}
