import { getPath } from 'libs/file-utility/path';
import { getOsDocumentPath } from 'libs/varn-config/app-paths';
import { PRODUCT_NAME } from 'libs/varn-config/build-kind';

/** Where users put plug-ins of their own, by kind. */
export const getUserPluginsPath = (): string => getPath().join(getOsDocumentPath(), PRODUCT_NAME, 'Plugins');
