import { kOncePerGesture } from 'libs/components/presses';
import { BorderlessButton } from 'libs/components/standard-buttons';
import { all } from 'libs/factory';
import type { Service } from 'libs/service-api/service-api-interfaces';
import { IToolbarButton } from 'libs/ui';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ReactElement } from 'react';
import { PartBoundary } from './part-boundary';

interface ProjectToolbarProps {
  allServices: readonly Service[];
  project: FullProject;
  layout: { readonly bounds: { x: number; y: number; w: number; h: number } };
}

interface Tool {
  /** "top" when absent. */
  location?: 'top' | 'bottom';
  order: number;
  element: ReactElement;
}

/** The column of tools at the left edge of the window. */
export const ProjectToolbar = observer(function ProjectToolbar({ allServices, project, layout }: ProjectToolbarProps) {
  const { x, y, w, h } = layout.bounds;
  const buttons = getButtonClasses();
  const tools: Tool[] = [
    ...allServices.flatMap(({ name, toolbarTools = [] }) =>
      toolbarTools.map(tool => ({
        location: tool.location,
        order: tool.order,
        element: <tool.component key={`${name} ${toolbarTools.indexOf(tool)}`} project={project} />,
      })),
    ),
    ...buttons.map(button => ({
      location: button.location,
      order: button.order,
      // Its text may change while it has the keyboard.
      element: <StandardToolbarButton key={`button ${buttons.indexOf(button)}`} button={button} />,
    })),
  ];
  const at = (side: Tool['location']) =>
    tools
      .filter(({ location = 'top' }) => location === side)
      // Equal orders keep the order of the services, also at Infinity.
      .toSorted((a, b) => (a.order === b.order ? 0 : a.order - b.order))
      .map(({ element }) => <PartBoundary key={element.key}>{element}</PartBoundary>);
  return (
    <Column
      role="toolbar"
      aria-label="Tools"
      aria-orientation="vertical"
      style={{ left: x, top: y, width: w, height: h }}
    >
      {at('top')}
      <Spacer />
      {at('bottom')}
    </Column>
  );
});

const getButtonClasses = () => all(IToolbarButton);

interface StandardToolbarButtonProps {
  button: ReturnType<typeof getButtonClasses>[number];
}

const StandardToolbarButton = observer(function StandardToolbarButton({ button }: StandardToolbarButtonProps) {
  return (
    <ButtonPlace>
      <BorderlessButton
        {...kOncePerGesture}
        size="toolbar"
        icon={button.icon}
        title={button.tooltip}
        aria-label={button.tooltip}
        isToggledOn={button.isOn}
        onClick={() => button.onClick()}
      />
    </ButtonPlace>
  );
});

const ButtonPlace = styled.div`
  display: flex;
  flex-direction: column;
  margin: 2px;
`;

const Column = styled.div`
  position: absolute;
  display: flex;
  flex-direction: column;
  align-items: center;
  box-sizing: border-box;
  padding: 4px 0;
  border-right: 1px solid ${({ theme }) => theme.chromeBorderColor};
  background: ${({ theme }) => theme.chromeColor};
`;

const Spacer = styled.div`
  flex: 1;
`;
