/*
 * Renders the open views of a project inside the area that the layout keeps for them, or a prompt
 * where there are none. The area's bounds come from the layout, and each view's own bounds from
 * the views model, looked up by key and counted from the corner of the area. Each view is wrapped
 * in a boundary of its own. Which prompt appears depends on whether there are recordings and
 * whether views are on offer.
 */
import { EmptyPrompt, PromptSpan } from 'libs/components/empty-prompt';
import { localise } from 'libs/localisation/localise';
import type { ProjectLayout } from 'libs/varn-layout/project-layout';
import type { Views } from 'libs/varn-project/views';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { PartBoundary } from './part-boundary';

interface ProjectViewsProps {
  views: Views;
  layout: ProjectLayout;
  hasRecordings: boolean;
}

/** Each view fills its place. */
export const ProjectViews = observer(function ProjectViews({ views, layout, hasRecordings }: ProjectViewsProps) {
  // The panel is optional in the layout; without it neither views nor prompt have a place to go.
  const area = layout.viewsLayoutPanel?.bounds;
  if (!area) return null;
  const { x, y, w, h } = area;
  return (
    <Area style={{ left: x, top: y, width: w, height: h }}>
      {views.items.length === 0 && (
        <EmptyPrompt>
          <PromptSpan>{getPrompt(views, hasRecordings)}</PromptSpan>
        </EmptyPrompt>
      )}
      {views.items.map(({ key, component: View }) => {
        const place = views.getLayoutById(key)?.bounds;
        // An item needs both a place and a component to be rendered. It still counts as an item,
        // so the prompt stays away.
        if (!place || !View) return null;
        // Only inner edges get a line: a view at x 300, y 0 gets "0px 0 0 1px", a line at its left
        // and none on top. With border-box sizing the line comes out of the view's own place and
        // moves no neighbour.
        const borderWidth = `${place.y > 0 ? 1 : 0}px 0 0 ${place.x > 0 ? 1 : 0}px`;
        return (
          <Place key={key} style={{ left: place.x, top: place.y, width: place.w, height: place.h, borderWidth }}>
            <PartBoundary isView>
              <View />
            </PartBoundary>
          </Place>
        );
      })}
    </Area>
  );
});

/**
 * The lack of recordings is tested first, so it decides the text even where views are offered.
 */
function getPrompt(views: Views, hasRecordings: boolean): string {
  if (!hasRecordings) {
    return localise(
      'project-views.no-recordings',
      'This project has no recordings. Press "New recording" to make one.',
    );
  }
  return views.areOffered
    ? localise('project-views.none', 'Show a view with the buttons at the left')
    : localise('project-views.none-offered', 'Choose a recording to see its properties');
}

const Area = styled.main`
  position: absolute;
  overflow: hidden;
  background: ${({ theme }) => theme.background};
`;

/** A line parts it from its neighbours. */
const Place = styled.div`
  position: absolute;
  display: flex;
  flex-direction: column;
  box-sizing: border-box;
  overflow: hidden;
  border: 0 solid ${({ theme }) => theme.chromeBorderColor};
`;
