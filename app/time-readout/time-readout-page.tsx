/** The page of the time readout window. */
import styled from 'libs/varn-styled-components';
import { startFedPage } from 'libs/window-manager/child-window/fed-page';
import { getWindowManager } from 'libs/window-manager/window-manager';
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { kTimeReadoutHintKey } from 'services/project-readouts/readout-messages';
import { makeModel, type TimeReadoutModel } from './time-readout-model';

const TimeReadout = observer(function TimeReadout({ model }: { model: TimeReadoutModel }) {
  const { title } = model;
  useEffect(() => {
    if (title) document.title = title;
  }, [title]);
  return (
    <Container
      data-testid="time-readout-container"
      onPointerEnter={() => model.hintCallback(true)}
      onPointerLeave={() => model.hintCallback(false)}
    >
      <span data-testid="time-readout-data" style={{ fontSize: model.fontSize }}>
        {model.time}
      </span>
    </Container>
  );
});

const Container = styled.main`
  display: flex;
  align-items: center;
  justify-content: center;
  height: 100%;
  overflow: hidden;
  background: ${({ theme }) => theme.background};
  color: ${({ theme }) => theme.foreground};
  font-family: UIFontregular, sans-serif;
  line-height: 1;
  white-space: nowrap;
  user-select: none;
`;

const { model } = makeModel(data => getWindowManager().sendDataToMain({ dataKey: kTimeReadoutHintKey, data }));
startFedPage(<TimeReadout model={model} />);
