import { textFieldOf } from './text-field';

/**
 * What the user has typed in the field with the focus since it was entered, confirmed by Enter, or settled by a command. The
 * browser has one list of edits for all fields of a window: asked alone, it would go on with what was typed in another one
 * long ago.
 */
export class FieldEdits {
  private field: HTMLElement | undefined;
  private textBefore = '';
  private isChanged = false;
  private wasTakenBack = false;

  canUndo(field: HTMLElement): boolean {
    return field === this.field && this.isChanged && field.ownerDocument.queryCommandEnabled('undo');
  }
  canRedo(field: HTMLElement): boolean {
    return field === this.field && this.wasTakenBack && field.ownerDocument.queryCommandEnabled('redo');
  }

  /** Returns what ends it. */
  follow(target: Window): () => void {
    const enter = (event: Event) => this.begin(textFieldOf(event));
    const confirm = (event: KeyboardEvent) => {
      const field = textFieldOf(event);
      // In a text of several lines it is a new line, unless the field has taken the key.
      const isConfirmed = event.key === 'Enter' && (field?.tagName === 'INPUT' || event.defaultPrevented);
      if (isConfirmed && !event.isComposing && field === this.field) this.begin(field);
    };
    const edit = (event: Event) => {
      const field = textFieldOf(event);
      if (!field) return;
      if (field !== this.field) this.begin(field, '');
      const { inputType = '' } = event as InputEvent;
      this.isChanged = textOf(field) !== this.textBefore;
      this.wasTakenBack = inputType.startsWith('history');
    };
    target.addEventListener('focusin', enter, { capture: true });
    target.addEventListener('focusout', enter, { capture: true });
    target.addEventListener('keydown', confirm);
    target.addEventListener('input', edit, { capture: true });
    return () => {
      target.removeEventListener('focusin', enter, { capture: true });
      target.removeEventListener('focusout', enter, { capture: true });
      target.removeEventListener('keydown', confirm);
      target.removeEventListener('input', edit, { capture: true });
    };
  }

  private begin(field: HTMLElement | undefined, text = field ? textOf(field) : ''): void {
    this.field = field;
    this.textBefore = text;
    this.isChanged = this.wasTakenBack = false;
  }
}

const textOf = (field: HTMLElement): string => (field as HTMLInputElement).value ?? field.textContent ?? '';
