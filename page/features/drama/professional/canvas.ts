import type { DramaProfessionalController, DramaProfessionalOptions } from "./options.ts";

export function openDramaProfessionalCanvas(_options: DramaProfessionalOptions): DramaProfessionalController {
  throw new Error("The professional canvas is not built yet.");
}
