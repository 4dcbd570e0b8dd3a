/*
 * Renders Markdown as an article that scrolls by itself. Raw HTML in the text is not parsed but
 * left as text, and links go through LinkRenderer. Headings get an id made from their words, which
 * is what a link such as #news is scrolled to.
 */
import { getTextFamilyFromWeight } from 'libs/components/text/text';
import styled from 'libs/varn-styled-components';
import Markdown from 'markdown-to-jsx/react';
import { LinkRenderer } from './link-renderer';

/** A page that comes with the program, to be read and copied from. It takes the height that there is, and scrolls. */
export const MarkdownText = ({ text }: { text: string }) => (
  <Article>
    <Markdown options={{ disableParsingRawHTML: true, overrides: { a: LinkRenderer } }}>{text}</Markdown>
  </Article>
);

/**
 * min-height: 0 lets the article become smaller than its text; without it a flex item would grow
 * with the content and have nothing to scroll. The h1 rule has to follow the shared heading rule,
 * since both weigh the same and the later one wins.
 */
const Article = styled.article`
  flex: 1;
  min-height: 0;
  padding: 8px 24px 24px;
  overflow: auto;
  line-height: 1.5;
  user-select: text;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}

  & :is(h1, h2, h3) {
    margin: 20px 0 6px;
    color: ${({ theme }) => theme.textColor(4)};
    font: 400 16px / 1.4 ${getTextFamilyFromWeight('semibold')};
  }
  & h1 {
    font: 400 23px / 1.3 ${getTextFamilyFromWeight('light')};
  }
  & :is(p, ul) {
    margin: 6px 0;
  }
  & a {
    color: ${({ theme }) => theme.buttonTextColor};
  }
  & pre {
    padding: 8px 12px;
    overflow-x: auto;
    border-radius: 4px;
    background: ${({ theme }) => theme.backgroundColor(1)};
    font-size: 12px;
  }
  & :is(th, td) {
    padding: 2px 16px 2px 0;
    text-align: left;
    vertical-align: top;
  }
`;
