import type { ClipCustomizationSchema } from "../clip-customization/schema.ts";
import { findVideoReelmarkStyle } from "./catalog.ts";

/** The schema that the host trusts for a style key: the very one that the page's editor works on. */
export const editableSchemaOf = (styleKey: string): ClipCustomizationSchema | undefined =>
  findVideoReelmarkStyle(styleKey)?.editableSchema;
