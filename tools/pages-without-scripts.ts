import type { Plugin } from 'vite';

/**
 * For pages that must show when the program's scripts do not run. They share style sheets with it, and the build would bring
 * the scripts along to which these belong.
 */
export function pagesWithoutScripts(...pages: readonly string[]): Plugin {
  return {
    name: 'pages-without-scripts',
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      handler: (html, { path }) =>
        pages.includes(path)
          ? html.replaceAll(/\s*(<script [^>]*><\/script>|<link rel="modulepreload"[^>]*>)/g, '')
          : html,
    },
  };
}
