// The page's one module that acts on loading; every other only exports.
import { html, render } from "lit-html";
import type { DesktopPreferencesChange } from "../shared/preferences/desktop-preferences.ts";
import { segmentedChoice } from "./controls/choice.ts";
import { showToast } from "./controls/toasts.ts";
import { applyAppearance, resolveAppearance } from "./shell/appearance.ts";
import { frameTexts } from "./shell/frame-texts.ts";
import { registerTexts, setLanguage, t } from "./shell/texts.ts";

registerTexts(frameTexts);
const [shellInfo, stored] = await Promise.all([corvantaApi.getShellInfo(), corvantaApi.getDesktopPreferences()]);
let preferences = stored;
draw();
corvantaApi.notifyRendererReady();

async function change(part: DesktopPreferencesChange): Promise<void> {
  try {
    preferences = await corvantaApi.updateDesktopPreferences(part);
    draw();
  } catch (error) {
    showToast(String(error), "danger");
  }
}

function draw(): void {
  setLanguage(preferences.language);
  document.documentElement.lang = preferences.language;
  applyAppearance(resolveAppearance(preferences, matchMedia("(prefers-color-scheme: dark)").matches));
  render(
    html`<h1>${t("appearance")}</h1>
      <div class="setting">
        ${t("theme")}
        ${segmentedChoice({
          label: t("theme"),
          value: preferences.theme,
          options: (["system", "light", "dark"] as const).map((value) => ({ value, label: t(`theme.${value}`) })),
          choose: (theme) => change({ theme }),
        })}
      </div>
      <div class="setting">
        ${t("language")}
        ${segmentedChoice({
          label: t("language"),
          value: preferences.language,
          options: [
            { value: "zh-CN", label: "简体中文" },
            { value: "en-US", label: "English" },
          ],
          choose: (language) => change({ language }),
        })}
      </div>
      <p class="hint">${t("build.version", { version: shellInfo.version })}</p>`,
    document.querySelector("#app") as HTMLElement,
  );
}
