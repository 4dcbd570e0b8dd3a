import { subjectNameMatches } from 'libs/chart-dataset/subject-descriptor';
import { AutoCompleteInput } from 'libs/components/autocomplete-input';
import { Row, RowLabel, RowValue } from 'libs/components/forms/form-rows';
import { InlineWarning } from 'libs/components/inline-warning';
import { StandardButton } from 'libs/components/standard-buttons';
import { localise } from 'libs/localisation/localise';
import { useState } from 'react';

interface NewSubjectBoxProps {
  /** Of subjects in any recording. */
  suggestions: readonly string[];
  /** Those that this recording has. */
  existing: readonly string[];
  onCreate: (name: string) => void;
}

export function NewSubjectBox({ suggestions, existing, onCreate }: NewSubjectBoxProps) {
  const [text, setText] = useState('');
  const [numMade, setNumMade] = useState(0);
  const isTaken = existing.some(name => subjectNameMatches(name, text));
  const isDisabled = text.trim() === '' || isTaken;
  const create = (typed: string) => {
    const name = typed.trim().toLowerCase();
    if (!name || existing.some(other => subjectNameMatches(other, name))) return;
    onCreate(name);
    setText('');
    setNumMade(numMade + 1); // the field begins anew
  };
  const label = localise('new-subject-box.label', 'New subject');
  return (
    <div>
      <Row>
        <RowLabel>{label}</RowLabel>
        <RowValue>
          <AutoCompleteInput
            key={numMade}
            autofocus
            blurOverride
            value=""
            suggestions={suggestions.filter(name => !existing.some(other => subjectNameMatches(other, name)))}
            placeholder={localise('new-subject-box.placeholder', 'Name of the subject')}
            aria-label={label}
            onValueChange={setText}
            onValueCommit={create}
          />
        </RowValue>
        <StandardButton
          text={localise('new-subject-box.create', 'Create')}
          title={localise('new-subject-box.create.title', 'Add this subject to the recording')}
          disabled={isDisabled}
          disabledReason={isTaken ? undefined : localise('new-subject-box.no-name', 'Type a name first')}
          onClick={() => create(text)}
        />
      </Row>
      {isTaken && text && (
        <InlineWarning
          showWarning
          title=""
          messages={[localise('new-subject-box.exists', 'This recording has a subject of this name already.')]}
        />
      )}
    </div>
  );
}
