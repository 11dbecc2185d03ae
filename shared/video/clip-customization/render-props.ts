import { parseClipCustomizationSpec } from "./parse-spec.ts";
import { type ClipCustomizationSpec, isCleanValidation } from "./spec.ts";

export type ClipCustomizationRenderProps = {
  clipCustomization: Pick<ClipCustomizationSpec, "styleKey" | "specHash" | "fields">;
};

/** The props that the scene receives. They are compared as plain JSON text, so the order of members matters. */
export function projectClipCustomizationRenderProps(value: unknown): ClipCustomizationRenderProps {
  const { styleKey, specHash, fields, validation } = parseClipCustomizationSpec(value);
  if (!isCleanValidation(validation)) throw new TypeError("Clip customization must be valid before rendering");
  return { clipCustomization: { styleKey, specHash, fields } };
}
