/*
 * Connects the management dialog and the skill dialog to the page's state. The page state holds
 * which of them is open and which entry is selected; the controls change it and ask for a render
 * of the page, and the function returned by `startManagement` carries the new state into both
 * dialogs. What must outlast a redraw is made once at the start: the management dialog's own view,
 * the connection panel and the dismiss handler.
 */
import { render as draw, nothing } from "lit-html";
import { documentationForPlugin } from "../../../shared/window/documentation-pages.ts";
import { registeredSkills } from "../../composer/skills/active-skill.ts";
import { bindModalDismiss, showModalWhile } from "../../controls/floating/modal.ts";
import { openPage } from "../../shell/chrome/panels/documentation.ts";
import { el } from "../../shell/elements.ts";
import { render } from "../../shell/render.ts";
import { state } from "../../shell/state.ts";
import { revealFolder } from "../../shell/system.ts";
import { shownPlugin, shownSkill } from "../../texts/catalog-texts.ts";
import { useCapabilityHubSkill } from "../catalog/hand-off.ts";
import { appCatalog, openCapabilityHubPlugin } from "../catalog/open-plugin.ts";
import { mountWecomConnectionPanel } from "../connectors/wecom/wecom-panel.ts";
import type { SkillManagementUi } from "../skills/install-dialog.ts";
import {
  findSkill,
  persistSkillSwitch,
  removeCapabilityHubSkill,
  reportFailure,
  skillInvocation,
  togglePluginStatus,
} from "../skills/registry-actions.ts";
import { createManagementDialog, type Managed } from "./management-dialog.ts";
import { renderSkillDetail } from "./skill-dialog.ts";
import { t } from "./texts.ts";

/** Returns the function that brings the management dialog and the skill dialog up to date. */
export function startManagement(installer: SkillManagementUi): () => void {
  const drawManagement = createManagementDialog(el.skillManagementDialog, installer, () =>
    change({ skillManagementOpen: false }),
  );
  // Created once and handed to the skill dialog at each drawing, so the panel mounted in it isn't
  // built anew with every redraw.
  const connection = document.createElement("div");
  const wecomPanel = mountWecomConnectionPanel(connection, corvantaApi);
  const close = () => change({ skillDetailOpen: false });
  bindModalDismiss(el.skillDetailDialog, close);

  return () => {
    drawManagement(state.skillManagementOpen ? managed() : null);
    // Undefined when the dialog is closed and also when the selected id isn't found, so a skill
    // that has been removed closes its dialog by itself.
    const skill = state.skillDetailOpen ? findSkill(state.selectedSkillId) : undefined;
    const detail =
      skill &&
      renderSkillDetail(
        shownSkill(skill),
        {
          close,
          use: () => useCapabilityHubSkill(skill.id),
          toggle: () => persistSkillSwitch(skill.id),
          remove: () => removeCapabilityHubSkill(skill.id),
          // Gets the registry's own entry, not the reworded copy that is drawn. A rejected update
          // is reported here, so it doesn't end as an unhandled rejection.
          update: (kind) => installer.update(skill, kind).catch((error) => reportFailure(t("notPicked"), error)),
          // Cuts the last part of the path to get its folder, with either kind of slash:
          // "/skills/a/SKILL.md" becomes "/skills/a". A path without a slash is passed on
          // unchanged.
          reveal: (sourcePath) => revealFolder(sourcePath.replace(/[\\/][^\\/]*$/, "")),
        },
        connection,
      );
    draw(detail ?? nothing, el.skillDetailDialog);
    showModalWhile(el.skillDetailDialog, skill !== undefined);
    // Follows the same `skill` as the dialog, so the panel is told to hide when the dialog closes
    // or turns to another skill.
    wecomPanel.setVisible(skill?.id === "wecom-doc");
  };
}

function change(changes: Partial<typeof state>): void {
  Object.assign(state, changes);
  render();
}

/**
 * A function rather than a constant, since the ids and lists have to be read from the state afresh
 * at each drawing.
 */
const managed = (): Managed => ({
  sessionId: state.activeSessionId,
  skills: registeredSkills().map(shownSkill),
  plugins: appCatalog().map(shownPlugin),
  skillActions: {
    selectedId: state.selectedSkillId,
    openDetail: (selectedSkillId) => change({ selectedSkillId, skillDetailOpen: true }),
    use(skillId) {
      // Written straight to the state without a render of its own, and before the hand-off, so
      // that whatever the hand-off reads or draws finds the new selection.
      state.selectedSkillId = skillId;
      useCapabilityHubSkill(skillId);
    },
    setMode: skillInvocation.setMode,
    remove: removeCapabilityHubSkill,
  },
  pluginActions: {
    selectedId: state.selectedPluginId,
    open: openCapabilityHubPlugin,
    toggle: togglePluginStatus,
    openDocumentation(pluginId) {
      change({ skillManagementOpen: false });
      // Comes after the change that closes the dialog, so the active element is read at that point
      // and not while the click is first handled.
      void openPage(documentationForPlugin(pluginId), document.activeElement as HTMLElement);
    },
  },
});
