/** Forms of stored members that only old documents need. */

import { objectNoRefs } from 'libs/persistence/references';
import type { PropSchema } from 'libs/serialiser/model-schema';
import { getDefaultModelSchema, SKIP } from 'libs/serialiser/model-schema';
import { primitive } from 'libs/serialiser/primitive';
import { serializeWithSchema } from 'libs/serialiser/serialize';

/** A plain value that is read for an upgrade and not written again. */
export function readOnlyValue(): PropSchema {
  return { ...primitive(), serializer: () => SKIP };
}

/** Written whole inside its owner like `object`, for classes that stand above this library: found by their type id. */
export function wholeObject(): PropSchema {
  return {
    ...objectNoRefs(),
    serializer: (value, _key, _owner, context) =>
      value === null || value === undefined ? value : serializeWithSchema(getDefaultModelSchema(value), value, context),
  };
}
