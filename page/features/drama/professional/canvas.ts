import type { ProfessionalController } from "../studio/screens.ts";
import type { DramaProfessionalOptions } from "./options.ts";

export function openDramaProfessionalCanvas(_options: DramaProfessionalOptions): ProfessionalController {
  throw new Error("The professional canvas is not built yet.");
}
