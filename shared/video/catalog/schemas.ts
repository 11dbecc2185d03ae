import type { ClipCustomizationSchema } from "../clip-customization/schema.ts";
import { buildEditableSchema } from "./editable-schema.ts";
import { motionFamilies } from "./families.ts";

/** The schema that the host trusts for a style key. It is built as the page's is, but without the rest of the catalog. */
export function editableSchemaOf(styleKey: string): ClipCustomizationSchema | undefined {
  for (const family of motionFamilies) {
    const entry = family
      .cards()
      .flat()
      .find(({ key }) => key === styleKey);
    if (entry) return buildEditableSchema(entry, family);
  }
  return undefined;
}
