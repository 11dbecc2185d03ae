/*
 * Lays out the inspector's view for the editor: a head with the runbook mode and objective, then
 * target files and checkpoints, then thread context, team context and capabilities. It reads the
 * shared state at each call and keeps nothing of its own.
 */
import { html } from "lit-html";
import { state } from "../../state.ts";
import { hostText } from "../host-texts.ts";
import { renderTeamContext, renderThreadContext } from "../memory-lists.ts";
import { objective, renderCheckpoints, renderTargetFiles, runbookMode } from "../outline.ts";
import { section, simpleList, viewHead } from "../parts.ts";
import { t } from "../texts.ts";

export function renderEditorView() {
  const title = t("taskFocusedInspection");
  return html`<div class="inspector">
    ${viewHead({ icon: "file-code", eyebrow: runbookMode(), title, chip: t("editorPreview"), summary: objective() })}
    <div>${renderTargetFiles()}${renderCheckpoints()}</div>
    <div>${renderThreadContext()}${renderTeamContext()}${renderCapabilities()}</div>
  </div>`;
}

function renderCapabilities() {
  // Before the bootstrap data has arrived there is no checklist, and the section gets an empty
  // list of rows.
  const rows = (state.bootstrap?.capabilityChecklist ?? []).map((capability) => ({ title: hostText(capability) }));
  return section(t("capabilities"), simpleList(rows));
}
