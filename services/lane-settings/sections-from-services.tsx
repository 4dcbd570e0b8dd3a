import { Row, RowInlineValues, RowLabel } from 'libs/components/forms/form-rows';
import { Separator } from 'libs/components/forms/separator';
import { getServices } from 'libs/service-api/services';
import {
  allPropertiesSectionPlugins,
  matchingPropertySections,
  type PropertiesSection,
} from 'libs/varn-properties/models/properties-plugins';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { Fragment, type ReactElement } from 'react';

interface SectionsProps {
  model: object;
  viewModelId: string;
  container?: unknown;
  leadingSeparator?: boolean;
}

/** Higher priorities first, and then as the services gave them. */
export function groupSections(sections: readonly PropertiesSection[]): Map<string | undefined, PropertiesSection[]> {
  const groups = new Map<string | undefined, PropertiesSection[]>();
  for (const section of sections.toSorted((a, b) => (b.priority ?? 0) - (a.priority ?? 0))) {
    groups.set(section.category, [...(groups.get(section.category) ?? []), section]);
  }
  return groups;
}

/** What other services have to say about a channel or a signal. Sections of one category share a line. */
export const SectionsFromServices = observer(function SectionsFromServices({
  model,
  viewModelId,
  container,
  leadingSeparator,
}: SectionsProps) {
  const sections = matchingPropertySections(allPropertiesSectionPlugins(getServices()), model, viewModelId);
  const groups = groupSections(sections);
  const categories = [...groups].filter(([category]) => category !== undefined);
  const draw = ({ component: Section, model: own }: PropertiesSection, index: number): ReactElement => (
    <Section key={index} model={own ?? model} container={container} />
  );
  return (
    <>
      {leadingSeparator && sections.length > 0 && <Separator />}
      {groups.get(undefined)?.map((section, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a section has nothing else that stays
        <Fragment key={index}>
          {draw(section, index)}
          <Separator />
        </Fragment>
      ))}
      {categories.map(([category, ofCategory]) => (
        <Row key={category}>
          <Category as="span">{`${category}:`}</Category>
          <RowInlineValues>{ofCategory.map(draw)}</RowInlineValues>
        </Row>
      ))}
    </>
  );
});

/** Services write it as a word within a text. */
const Category = styled(RowLabel)`
  text-transform: capitalize;
`;
