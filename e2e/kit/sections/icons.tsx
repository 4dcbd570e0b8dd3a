import { Icon } from 'libs/components/icon';
import { kIconCharacters, kIconDrawings } from 'libs/components/icon-table';
import styled from 'libs/varn-styled-components';

export const title = 'Icons';

const Tile = styled.span`
  display: inline-grid;
  justify-items: center;
  gap: 6px;
  width: 92px;
  margin-bottom: 10px;
  overflow: hidden;
  font-size: 10px;
`;

export default function Icons() {
  return [...Object.keys(kIconDrawings), ...Object.keys(kIconCharacters)].sort().map(name => (
    <Tile key={name}>
      <Icon iconId={`vki-${name}`} size={18} />
      {name}
    </Tile>
  ));
}
