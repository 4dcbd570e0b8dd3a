/*
 * Draws the dialog in which the user picks files to open or a name to save under. One
 * FileDialogModel holds the folder, rows, filter and name; the components here draw from it, hand
 * clicks and keys back to it, and leave the answer to it. The view itself keeps just the path
 * being typed and whether a new folder is being named. Text that begins a path moves from the name
 * field or the list to the path bar through typePath. While model.doubtful is set, a message box
 * asks about replacing and passes the reply to settleDoubt.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import type { Host, Path } from 'shell/host/host';
import { Icon } from 'shell/page/icons';
import { styled } from 'styled-components';
import { Button, Field, fieldStyle, Trouble } from './controls';
import { type FileChoice, FileDialogModel, type FileDialogRequest } from './file-dialog-model';
import { FileList } from './file-list';
import { MessageBoxDialog } from './message-box';
import { Buttons, Modal } from './modal';
import { PathBar } from './path-bar';
import { Places } from './places';

interface FileDialogViewProps {
  request: FileDialogRequest;
  host: Host;
  lastFolder: Path | undefined;
  /** `undefined` when cancelled. */
  onAnswer(choice: FileChoice | undefined): void;
}

export const FileDialogView = observer(function FileDialogView(props: FileDialogViewProps) {
  const { request, host, lastFolder, onAnswer } = props;
  // Made once per mount: later changes of these props do not reach the model, so another request
  // needs a newly mounted view.
  const [model] = useState(() => new FileDialogModel(request, host, lastFolder, onAnswer));
  /** The text with which the path becomes a field; absent while it is made of crumbs. */
  const [typedPath, typePath] = useState<string>();
  const [isNamingFolder, nameFolder] = useState(false);
  useEffect(() => {
    void model.begin();
  }, [model]);

  const main = useRef<HTMLDivElement>(null);
  const isTyping = typedPath !== undefined || isNamingFolder;
  // Runs when typing ends, and also on mount, where the effects of the children have gone first
  // and may have set the focus already. If the user has put the focus elsewhere, activeElement is
  // not the body and the focus stays there.
  useEffect(() => {
    // A field that goes takes the focus with it.
    if (isTyping || document.activeElement !== document.body) return;
    const find = (selector: string) => main.current?.querySelector<HTMLElement>(selector);
    // The name field exists only while saving, so an opening dialog falls back to the list.
    (find('#shell-file-name') ?? find('[role="listbox"]'))?.focus();
  }, [isTyping]);

  const { isSaving } = model;
  // The main button is merely aria-disabled while there is an obstacle: it can still be focused
  // and show the reason, and a click still reaches model.accept.
  const mainLabel = request.buttonLabel ?? (isSaving ? 'Save' : 'Open');

  const onKeyDown = (event: React.KeyboardEvent) => {
    const withCtrl = event.ctrlKey || event.metaKey;
    const key = event.key.toLowerCase();
    // An empty text still opens the field, because only undefined stands for the crumbs.
    if (withCtrl && key === 'l') typePath(model.folder ?? '');
    else if (withCtrl && key === 'h') model.toggleHidden();
    else if (withCtrl && event.shiftKey && key === 'n') nameFolder(true);
    else if (event.altKey && event.key === 'ArrowUp') void model.goUp();
    else return;
    // Reached only for the shortcuts above, so that the browser does not act on them too.
    event.preventDefault();
  };

  return (
    <Modal
      name={request.purpose}
      title={request.title ?? (isSaving ? 'Save' : 'Open')}
      width={760}
      height={560}
      onCancel={model.cancel}
      onKeyDown={onKeyDown}
    >
      <Columns>
        <Places model={model} />
        <Main ref={main}>
          <PathBar model={model} typed={typedPath} onType={typePath} onNewFolder={() => nameFolder(true)} />
          {isNamingFolder && <NewFolder model={model} host={host} onEnd={() => nameFolder(false)} />}
          <FileList model={model} onTypePath={typePath} />
          {isSaving && <NameField model={model} onTypePath={typePath} />}
        </Main>
      </Columns>
      <Buttons>
        <Filters
          aria-label="File type"
          title={model.filter.extensions.map(extension => `.${extension}`).join(', ')}
          value={model.filters.indexOf(model.filter)}
          onChange={event => {
            // The option values are positions in model.filters, which the select gives back as
            // text: "1" becomes 1.
            const filter = model.filters[Number(event.target.value)];
            if (filter) model.chooseFilter(filter);
          }}
        >
          {model.filters.map((filter, index) => (
            <option key={filter.name} value={index}>
              {filterText(filter)}
            </option>
          ))}
        </Filters>
        <ConfirmAndCancel
          host={host}
          confirm={
            <Button
              type="button"
              $primary
              aria-disabled={model.obstacle !== undefined}
              title={model.obstacle}
              onClick={() => void model.accept()}
            >
              {mainLabel}
            </Button>
          }
          cancel={model.cancel}
        />
      </Buttons>
      {model.doubtful !== undefined && (
        <MessageBoxDialog
          box={{
            type: 'warning',
            title: 'Replace file',
            message: `“${model.doubtful}” exists already. Replace it?`,
            buttons: ['Cancel', 'Replace'],
          }}
          onAnswer={index => model.settleDoubt(index === 1)}
        />
      )}
    </Modal>
  );
});

function filterText({ name, extensions }: { name: string; extensions: string[] }): string {
  const [extension, ...others] = extensions;
  // Text with txt alone reads "Text (.txt)", while a filter with several extensions, with * first
  // or with none shows just its name.
  return extension === undefined || extension === '*' || others.length > 0 ? name : `${name} (.${extension})`;
}

const NameField = observer(function NameField({
  model,
  onTypePath,
}: {
  model: FileDialogModel;
  onTypePath(text: string): void;
}) {
  const field = useRef<HTMLInputElement>(null);
  // Effects of children run before those of the dialog, so this focus is in place when the dialog
  // looks for it. Gaining the focus also selects the proposed name, so that typing replaces it.
  useEffect(() => field.current?.focus(), []);
  return (
    <NameRow>
      <label htmlFor="shell-file-name">Name</label>
      <Field
        ref={field}
        id="shell-file-name"
        value={model.name}
        aria-invalid={model.nameTrouble !== undefined}
        spellCheck={false}
        autoComplete="off"
        onFocus={event => event.target.select()}
        onChange={event => {
          const { value } = event.target;
          // The beginning of a path goes to the path bar and leaves model.name as it was.
          if (isPathStart(value, model.path.sep)) onTypePath(value);
          else model.setName(value);
        }}
        onKeyDown={event => {
          if (event.key === 'Enter') {
            event.preventDefault();
            void model.accept();
          }
        }}
      />
      {model.nameTrouble && <Trouble>{model.nameTrouble}</Trouble>}
    </NameRow>
  );
});

/** Whether a typed text is the beginning of a path and not of a name. */
function isPathStart(text: string, separator: string): boolean {
  // With / as separator, /a and ~/a begin a path, but ~a and a/b do not. Otherwise \a, /a, ~\a and
  // c:\ do, while c: alone is still a name until a slash follows.
  return separator === '/' ? /^(\/|~\/)/.test(text) : /^(~?[\\/]|[a-z]:[\\/])/i.test(text);
}

interface ConfirmAndCancelProps {
  host: FileDialogViewProps['host'];
  confirm: ReactNode;
  cancel(): void;
}

/** In the order that the system's users know. */
function ConfirmAndCancel({ host, confirm, cancel }: ConfirmAndCancelProps) {
  const cancelButton = (
    <Button type="button" onClick={cancel}>
      Cancel
    </Button>
  );
  // Exactly one of the two places around Cancel is filled: darwin gets Cancel before the
  // confirming button, other systems get it after. The tab order follows.
  const confirmIsLast = host.facts.system === 'darwin';
  return (
    <>
      {!confirmIsLast && confirm}
      {cancelButton}
      {confirmIsLast && confirm}
    </>
  );
}

interface NewFolderProps {
  model: FileDialogModel;
  host: FileDialogViewProps['host'];
  onEnd(): void;
}

const NewFolder = observer(function NewFolder({ model, host, onEnd }: NewFolderProps) {
  const [name, setName] = useState('New folder');
  const [trouble, setTrouble] = useState<string>();
  const make = async () => {
    // A text means that the folder was refused: the row stays open and shows it until the name
    // changes. Otherwise the row closes.
    const refusal = await model.makeFolder(name);
    if (refusal) setTrouble(refusal);
    else onEnd();
  };
  return (
    <FolderRow>
      <Icon name="folderPlus" />
      <Field
        autoFocus
        aria-label="Name of the new folder"
        value={name}
        aria-invalid={trouble !== undefined}
        spellCheck={false}
        autoComplete="off"
        onFocus={event => event.target.select()}
        onChange={event => {
          setName(event.target.value);
          setTrouble(undefined);
        }}
        onKeyDown={event => {
          if (event.key === 'Enter') void make();
          else if (event.key === 'Escape') onEnd();
          else return;
          event.preventDefault();
        }}
      />
      <ConfirmAndCancel
        host={host}
        confirm={
          <Button type="button" onClick={() => void make()}>
            Create
          </Button>
        }
        cancel={onEnd}
      />
      {trouble && <Trouble>{trouble}</Trouble>}
    </FolderRow>
  );
});

/**
 * The container whose width the file list's column rule measures, so the Modified column goes by
 * the room in the dialog and not in the window.
 */
const Columns = styled.div`
  flex: 1;
  min-height: 0;
  display: flex;
  container-type: inline-size;
`;

const Main = styled.div`
  flex: 1;
  min-width: 0;
  display: flex;
  flex-direction: column;
`;

const NameRow = styled.div`
  flex: none;
  display: grid;
  grid-template-columns: auto 1fr;
  align-items: center;
  gap: 4px 8px;
  padding: 8px;
  border-top: 1px solid var(--chromeBorderColor);
  color: var(--textColor-2);
  ${Trouble} {
    grid-column: 2;
  }
`;

/**
 * ConfirmAndCancel yields two grid items, which with the icon and the field fill the four columns;
 * the trouble then takes a second row, from the field to the end.
 */
const FolderRow = styled.div`
  flex: none;
  display: grid;
  grid-template-columns: auto 1fr auto auto;
  align-items: center;
  gap: 4px 8px;
  padding: 8px;
  border-bottom: 1px solid var(--chromeBorderColor);
  ${Trouble} {
    grid-column: 2 / -1;
  }
`;

const Filters = styled.select`
  ${fieldStyle}
  height: var(--control);
  flex: 0 1 300px;
  margin-right: auto;
  padding: 0 4px;
`;
