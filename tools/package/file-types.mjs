/** What the program opens, as the desktop knows it. The icon is a sheet with a sign of the Tabler set. */
export const fileTypes = [
  { extension: 'vtxproj', name: 'Varnel Tarvix project', sign: 'folder', colour: '#2577af' },
  { extension: 'vtxpak', name: 'Varnel Tarvix project package', sign: 'package', colour: '#2577af' },
  { extension: 'vtxrec', name: 'Varnel Tarvix recording', sign: 'activity', colour: '#2577af' },
  { extension: 'vtxset', name: 'Varnel Tarvix settings', sign: 'adjustments-horizontal', colour: '#2577af' },
  { extension: 'vtxcalc', name: 'Varnel Tarvix calculation', sign: 'math-function', colour: '#2577af' },
  { extension: 'qelcht', name: 'Varnel recording', sign: 'activity', colour: '#6b7280' },
  { extension: 'qeldat', name: 'Varnel data', sign: 'wave-sine', colour: '#6b7280' },
  { extension: 'qelset', name: 'Varnel settings', sign: 'adjustments-horizontal', colour: '#6b7280' },
];

export const mimeTypeOf = ({ extension }) => `application/x-${extension}`;

const glob = extension => `    <glob pattern="*.${extension}"/>`;

/** For the desktop's list of types, where patterns without a capital letter fit names in capitals too. */
export const mimeInfo = `<?xml version="1.0" encoding="UTF-8"?>
<mime-info xmlns="http://www.freedesktop.org/standards/shared-mime-info">
${fileTypes
  .map(
    type =>
      `  <mime-type type="${mimeTypeOf(type)}">\n    <comment>${type.name}</comment>\n${glob(type.extension)}\n  </mime-type>`,
  )
  .join('\n')}
</mime-info>
`;
