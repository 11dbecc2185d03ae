// Edits that only the page holds. They end with it, so the user's quit asks first and an update waits.
import type { EditedPlace } from "../../bridge/channels/desktop.ts";
import { textReader } from "../../shared/text/texts.ts";
import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import type { Subject } from "../subject.ts";

interface UnsavedEditsState {
  /**
   * A set, so a place that is reported twice is cleared by a single report.
   */
  readonly unsavedEdits: Set<EditedPlace>;
}

/**
 * Each place needs an entry under its own name, because `mayQuit` looks it up here. The spaces
 * around Latin names set them off from the Chinese text.
 */
const texts = {
  title: { "zh-CN": "有修改还没有保存", "en-US": "Some changes aren't saved" },
  message: {
    "zh-CN": "{places}里的修改还没有保存。现在退出，它们会丢失。",
    "en-US": "Changes in {places} aren't saved. If you quit now, they are lost.",
  },
  "html-studio": { "zh-CN": " HTML Studio ", "en-US": "HTML Studio" },
  "image-to-ui": { "zh-CN": " Tessarin ", "en-US": "Tessarin" },
  agenda: { "zh-CN": "日程助手", "en-US": "the agenda" },
  "game-ui": { "zh-CN": " Game-UI-Panel ", "en-US": "Game-UI-Panel" },
  and: { "zh-CN": "和", "en-US": " and " },
  quit: { "zh-CN": "仍然退出", "en-US": "Quit anyway" },
  stay: { "zh-CN": "返回", "en-US": "Go back" },
};

const operations = {
  reportUnsavedEdits(host: CorvantaBackendHost, place: EditedPlace, isUnsaved: boolean): void {
    if (isUnsaved) host.unsavedEdits.add(place);
    else host.unsavedEdits.delete(place);
    guard(host);
  },
  /** The page is gone, or begins anew. */
  forgetUnsavedEdits(host: CorvantaBackendHost): void {
    host.unsavedEdits.clear();
    guard(host);
  },
};

function guard(host: CorvantaBackendHost): void {
  const { desktop } = host.options;
  const t = textReader(texts, () => host.preferences.language);
  async function mayQuit(): Promise<boolean> {
    // For `html-studio` and `agenda` the Chinese message would begin with the space before "HTML
    // Studio", which `trim` removes.
    const message = t("message", { places: [...host.unsavedEdits].map((place) => t(place)).join(t("and")) }).trim();
    const buttons = [t("quit"), t("stay")];
    // Only button 0 lets the quit go on. Going back is both the default and the cancel choice, so
    // the edits aren't lost by a hasty key.
    return (await desktop?.ask({ title: t("title"), message, buttons, defaultButton: 1, cancelButton: 1 })) === 0;
  }
  // Must run after each change of the set, since null is what withdraws the question. `mayQuit`
  // reads the set when it is asked, so it names the places of that moment.
  desktop?.guardQuit("unsaved-edits", host.unsavedEdits.size > 0 ? mayQuit : null);
}

export const unsavedEdits: Subject<UnsavedEditsState, typeof operations> = {
  operations,
  createState: () => ({ unsavedEdits: new Set() }),
  // Gives false when nothing is unsaved, which `getDesktopUpdateInstallActivity` leaves out of its
  // list.
  busy: (host) => host.unsavedEdits.size > 0 && { "zh-CN": "未保存的修改", "en-US": "Unsaved changes" },
};
