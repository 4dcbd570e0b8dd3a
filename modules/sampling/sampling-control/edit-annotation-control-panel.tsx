/*
 * Shows the name and colour of the annotation added last, so that they can be changed afterwards.
 * The annotations model tells which annotation that was and in which recording, and the recording
 * passed in supplies the object itself. Edits go straight to that object. The name input is keyed
 * by both ids, so a newly added annotation gets a fresh input with its own initial name instead of
 * the text typed for the one before.
 */
import { getAllColorSelectorColors } from 'libs/color/colors';
import { ColorPicker } from 'libs/components/colors/color-picker';
import { FocusInput } from 'libs/components/focus-input';
import { Separator } from 'libs/components/forms/separator';
import { Text } from 'libs/components/text/text';
import { localise } from 'libs/localisation/localise';
import { getAnnotations } from 'libs/varn-annotations/annotations-access';
import { getProject } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { Recording } from 'libs/varn-recordings/recording';
import { observer } from 'mobx-react-lite';
import { getProjectAnnotationsModel } from 'services/annotation/annotation-interfaces';
import { Line, Panel } from './annotation-panel-layout';

/** The annotation that was added last, for a name that takes longer to find than the moment lasts. */
export const EditAnnotationControlPanel = observer(function EditAnnotationControlPanel({
  recording,
}: {
  recording: Recording | undefined;
}) {
  const model = getProjectAnnotationsModel(getProject() as FullProject | undefined);
  const { lastAddedAnnotationId: id, lastAddedRecordingId } = model ?? {};
  // Kept for the commit handler as well: the annotation may have been deleted while its name was
  // being typed, and a name is set only if the collection still contains it.
  const annotations = getAnnotations(recording?.dataset);
  // Testing the id first matters: with neither a model nor a recording, both sides of the
  // comparison would be undefined and so equal. When the chart shows a different recording,
  // nothing is looked up and the panel disappears.
  const annotation = id && recording?.dataset.id === lastAddedRecordingId ? annotations?.getNoThrow(id) : undefined;
  if (!annotation) return null;
  const label = localise('edit-annotation-control.name', 'Name of the last annotation');
  const color = localise('edit-annotation-control.color', 'Color of the last annotation');
  return (
    <Panel>
      <Separator customMargin="8px 0 0" />
      <Text relativeSize={-2} intent="muted">
        {localise('edit-annotation-control.last', 'Last annotation')}
      </Text>
      <Line>
        <ColorPicker
          colors={getAllColorSelectorColors()}
          selectedIndex={annotation.colorIndex}
          popupTitle={color}
          hoverText={color}
          onChange={index => void annotation.uaSetColorIndex(index)}
        />
        <FocusInput
          key={`${lastAddedRecordingId} ${id}`}
          ariaLabel={label}
          placeholder={label}
          isPrompt
          initialValue={annotation.name}
          onValueCommitted={name => annotations?.contains(annotation.id) && void annotation.uaSetName(name)}
        />
      </Line>
    </Panel>
  );
});
