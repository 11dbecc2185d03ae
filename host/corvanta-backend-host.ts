import { createDefaultDesktopPreferences, type DesktopPreferences } from "../shared/preferences/desktop-preferences.ts";
import { installOperations, type Operations } from "./core/operations.ts";
import * as preferences from "./core/preferences/operations.ts";
import * as workbench from "./core/workbench/operations.ts";

const subjects = [preferences, workbench];

export interface CorvantaBackendHost extends Operations<typeof preferences>, Operations<typeof workbench> {}

/** The one object that owns what lasts: its fields are the state, its operations come from the subjects' lists. */
// biome-ignore lint/suspicious/noUnsafeDeclarationMerging: installOperations gives the object what the interface names.
export class CorvantaBackendHost {
  readonly userStateRoot: string;
  preferences: DesktopPreferences = createDefaultDesktopPreferences();

  constructor(userStateRoot: string) {
    this.userStateRoot = userStateRoot;
    installOperations(this, ...subjects);
    this.hydrate();
  }
}
