/*
 * Supplies panels for two apps that are listed but not included, each with a heading, a way back
 * and one sentence of explanation. Both come from `panelOf`, which can be called above its
 * declaration because function declarations are hoisted.
 */
import { render as draw } from "lit-html";
import { appsNotIncluded, SOCIAL_SOURCE_PLUGIN_ID } from "../../../shared/skills/apps-not-included.ts";
import { PLUGIN_IDS } from "../../../shared/skills/plugin-ids.ts";
import { emptyState } from "../../controls/content/empty-state.ts";
import { panelHead } from "../../controls/panels/panel-head.ts";
import { shownText } from "../../texts/catalog-texts.ts";
import { currentLanguage } from "../../texts/texts.ts";
import type { PanelModule } from "../panel.ts";

export const phoneAgent = panelOf(PLUGIN_IDS.phoneAgent, "Phone Agent", "device-mobile");
export const socialSource = panelOf(SOCIAL_SOURCE_PLUGIN_ID, "媒体情报站", "radar-2");

/** The panel of an app that the catalog lists although this version doesn't include it: one sentence that says so. */
function panelOf(app: keyof typeof appsNotIncluded, name: string, icon: string): PanelModule {
  return {
    mount(root, page) {
      // The name and the sentence are looked up at each render, so a change of language shows at
      // the next one. With no timers or state, the panel needs neither `show` nor `hide`.
      const render = () =>
        draw(
          [
            panelHead({ title: shownText(name), icon, close: page.back }),
            emptyState(`ti ti-${icon}`, appsNotIncluded[app][currentLanguage()]),
          ],
          root,
        );
      return { render };
    },
  };
}
