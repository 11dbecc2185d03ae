import { accessControls, accessManagement } from "../access/glue.ts";
import { createSecurityCenterControls } from "./security-center.ts";

const rules = document.createElement("section");

/** The rules and, below their categories, what the user has granted. The settings place it. */
export const securityCenterSection = Object.assign(document.createElement("div"), { className: "security-center" });
securityCenterSection.append(rules, accessManagement);

const securityCenter = createSecurityCenterControls(rules, {
  getSettings: () => corvantaApi.getSecurityCenterSettings(),
  updateSettings: (request) => corvantaApi.updateSecurityCenterSettings(request),
  onHubShown: accessControls.renderManagement,
});

/** The settings call this in every pass, also while they are closed. */
export const renderSecurityCenter = securityCenter.render;
