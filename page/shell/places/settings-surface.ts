/*
 * Draws the settings surface from `state.preferences` and sends each changed control back as a
 * partial change. A control never alters the state here: its callback goes through
 * `changePreferences`, which persists the change and then renders, so the controls show what was
 * stored. The Security Center gets its own call on every draw, and its section is placed inside
 * this template.
 */
import { render as draw, html, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { codeFontSizeRange, uiFontSizeRange } from "../../../shared/preferences/desktop-preferences.ts";
import { renderSecurityCenter, securityCenterSection } from "../../approvals/security-center/glue.ts";
import { segmentedChoice, switchControl } from "../../controls/choice.ts";
import { t } from "../../texts/shell-texts.ts";
import { persistDesktopPreferences } from "../appearance/preferences.ts";
import { diagnosticsSettings } from "../chrome/diagnostics/diagnostics-settings.ts";
import { setSecondarySurface } from "../chrome/surfaces.ts";
import { el } from "../elements.ts";
import { render } from "../render.ts";
import { state } from "../state.ts";

/** The settings surface as far as it goes: how the window looks, the Security Center, and the diagnostics. */
export function drawSettingsSurface(): void {
  // The Security Center is told before the early return, so it also learns that the surface has
  // closed. While closed, nothing is redrawn and the last content stays in the element.
  const isOpen = state.activeSecondarySurface === "settings";
  renderSecurityCenter(isOpen);
  if (!isOpen) return;
  const { theme, language, uiFontSize, codeFontSize, reduceMotion } = state.preferences;
  draw(
    html`<header>
        <h2>${t("settings")}</h2>
        <button type="button" class="icon-button small" aria-label=${t("close")} data-tooltip=${t("close")} @click=${close}>
          <i class="ti ti-x" aria-hidden="true"></i>
        </button>
      </header>
      <div class="settings-page">
        ${setting(
          t("theme"),
          segmentedChoice({
            label: t("theme"),
            value: theme,
            options: (["system", "light", "dark"] as const).map((value) => ({ value, label: t(`theme.${value}`) })),
            choose: (value) => changePreferences({ theme: value }),
          }),
        )}
        ${setting(
          t("language"),
          segmentedChoice({
            label: t("language"),
            value: language,
            options: [
              { value: "zh-CN", label: "简体中文" },
              { value: "en-US", label: "English" },
            ],
            choose: (value) => changePreferences({ language: value }),
          }),
        )}
        ${setting(
          t("uiFontSize"),
          sizeField(t("uiFontSize"), uiFontSizeRange, uiFontSize, (size) => changePreferences({ uiFontSize: size })),
        )}
        ${setting(
          t("codeFontSize"),
          sizeField(t("codeFontSize"), codeFontSizeRange, codeFontSize, (size) =>
            changePreferences({ codeFontSize: size }),
          ),
        )}
        ${setting(
          t("reduceMotion"),
          switchControl(t("reduceMotion"), reduceMotion, (on) => changePreferences({ reduceMotion: on })),
        )}
      </div>
      <div class="settings-page">${securityCenterSection}</div>
      ${diagnosticsSettings()}`,
    el.settingsSurface,
  );
}

/**
 * `change` holds only the preferences that differ, such as `{ theme: "dark" }`. `finally` renders
 * after a failed write too, which puts the controls back to the stored values; the rejection
 * itself passes on to the returned promise.
 */
const changePreferences = (change: object) => persistDesktopPreferences(change).finally(render);

/**
 * The surface is first marked as closed in the state, since `render` draws from that.
 */
function close(): void {
  setSecondarySurface("none");
  render();
}

const setting = (label: string, control: TemplateResult) => html`<div class="setting">${label} ${control}</div>`;

/**
 * The range comes from the shared preferences module, so the field's limits follow the ones
 * defined there.
 */
function sizeField(
  label: string,
  { least, most }: { least: number; most: number },
  size: number,
  change: (size: number) => void,
): TemplateResult {
  // `live` compares with what the field really holds, not with the last drawn value. If 14 is
  // stored, the user enters 99 and 14 remains stored, a plain binding would see 14 twice and leave
  // 99 standing. `change` fires when the entry is committed, not at each keystroke, so the "1" of
  // "14" is not persisted. `min` and `max` do not clip typed numbers, and an emptied field gives
  // NaN.
  return html`<input
    type="number"
    class="input size"
    aria-label=${label}
    min=${least}
    max=${most}
    .value=${live(String(size))}
    @change=${(event: Event) => change((event.target as HTMLInputElement).valueAsNumber)}
  />`;
}
