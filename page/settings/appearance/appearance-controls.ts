/*
 * Builds the appearance section. The factory is called once with the page and hands back a render
 * function that reads the shown preferences anew on each call, so a render after a save or a
 * refusal picks up the current values. Typing in a font size field only previews; the other
 * choices go through `save`, which shows a change and then persists it. The language takes a path
 * of its own, because saving it also refreshes the workbench.
 */
import { html, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import type { DesktopPreferencesChange, Theme } from "../../../shared/preferences/desktop-preferences.ts";
import { segmentedChoice, switchControl } from "../../controls/choice.ts";
import { previewPreferences, shownPreferences } from "../../shell/appearance/preferences.ts";
import type { SettingsPage } from "../settings-page.ts";
import { sectionHead, settingRow } from "../surface/layout.ts";
import { fontSizeRow } from "./font-size-row.ts";
import { saveDesktopPreferences, saveLanguage } from "./preference-saves.ts";
import { t } from "./texts.ts";

/**
 * The line break in the string counts, since the sample is drawn inside a `pre`.
 */
const codeSample = 'const greeting = "你好";\nconsole.log(greeting);';

export function createAppearanceSettings(page: SettingsPage): () => TemplateResult {
  // `void` drops the promise on purpose: a refused write is caught and reported inside
  // `saveDesktopPreferences`, so no handler has to wait for it.
  const save = (change: DesktopPreferencesChange) => void saveDesktopPreferences(page, change);

  function themeCard(theme: Theme, chosen: Theme): TemplateResult {
    // The "system" card shows two pictures side by side, light and dark; "dark" gives just
    // `["dark"]`.
    const looks = theme === "system" ? ["light", "dark"] : [theme];
    // A click checks the radio in the DOM without lit-html knowing. `live` compares with the
    // radio's actual state instead of the last rendered value, so a render can correct it.
    return html`<label class="theme-card">
      <input type="radio" name="theme" value=${theme} .checked=${live(theme === chosen)} @change=${() => save({ theme })} />
      <span class="theme-picture">${looks.map((look) => html`<span data-look=${look}></span>`)}</span>
      ${t(`theme.${theme}`)}
    </label>`;
  }

  function fontSizes(): TemplateResult {
    const { uiFontSize, codeFontSize, codeFontSizeCustomized } = shownPreferences();
    // Following is stored as the opposite of customized. The size on show goes along: switched off
    // at a code size of 12, this sends `codeFontSizeCustomized: true` with 12, so the field opens
    // for editing at the size the user was looking at.
    const follow = (on: boolean) => save({ codeFontSizeCustomized: !on, codeFontSize });
    // Committing a code size sets the customized flag in the same change, which marks the size as
    // the user's own. While the flag is off the code row is disabled.
    return html`${fontSizeRow({
      kind: "ui",
      size: uiFontSize,
      disabled: false,
      preview: (size) => previewPreferences({ uiFontSize: size }),
      commit: (size) => save({ uiFontSize: size }),
    })}
    ${fontSizeRow({
      kind: "code",
      size: codeFontSize,
      disabled: !codeFontSizeCustomized,
      preview: (size) => previewPreferences({ codeFontSize: size }),
      commit: (size) => save({ codeFontSize: size, codeFontSizeCustomized: true }),
    })}
    ${settingRow(t("follow"), t("follow.note"), switchControl(t("follow"), !codeFontSizeCustomized, follow))}`;
  }

  return () => {
    const { theme, language, reduceMotion } = shownPreferences();
    return html`${sectionHead(t("title"), t("lead"))}
    ${settingRow(
      t("theme"),
      t("theme.note"),
      html`<div class="controls" role="radiogroup" aria-label=${t("theme.choice")}>
        ${(["system", "light", "dark"] as const).map((offered) => themeCard(offered, theme))}
      </div>`,
    )}
    ${settingRow(
      t("language"),
      t("language.note"),
      segmentedChoice({
        label: t("language"),
        value: language,
        options: [
          { value: "zh-CN", label: "中文" },
          { value: "en-US", label: "EN" },
        ],
        choose: (chosen) => void saveLanguage(page, chosen),
      }),
    )}
    ${settingRow(
      t("motion"),
      t("motion.note"),
      switchControl(t("motion"), reduceMotion, (on) => save({ reduceMotion: on })),
    )}
    <h4>${t("typography")} <span class="hint">${t("typography.note")}</span></h4>
    ${fontSizes()}
    ${settingRow(
      t("code"),
      t("code.note"),
      (["dark", "light"] as const).map(
        (look) =>
          html`<pre class="code-sample" data-look=${look} role="img" aria-label=${t(`theme.${look}`)}>${codeSample}</pre>`,
      ),
    )}`;
  };
}
