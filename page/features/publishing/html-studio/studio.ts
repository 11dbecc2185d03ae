import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import type { HtmlStudioProject, HtmlStudioSavedEdit } from "../../../../shared/publishing/html-studio.ts";
import { isHtmlArtifactPath as isHtmlStudioSourcePath } from "../../../../shared/publishing/publish-source.ts";
import { createSandboxedFrame } from "../../../preview-frame/sandboxed-frame.ts";
import type { StudioPage } from "./editor/preview-document.ts";
import type { EditorCommand } from "./editor/protocol.ts";
import { PageEdits } from "./edits.ts";
import type { Point, PreviewDevice } from "./scale.ts";
import { type TextKey, t } from "./texts.ts";

export type PreviewState = "empty" | "loading" | "ready" | "unbuilt" | "error";

export type StudioApi = Pick<
  CorvantaApi,
  | "readHtmlStudioPreview"
  | "isHtmlStudioPageCurrent"
  | "saveHtmlStudioEdit"
  | "changeHtmlStudioProject"
  | "buildHtmlStudioPage"
  | "stopHtmlStudioBuild"
  | "pickHtmlStudioSource"
  | "reportUnsavedEdits"
>;

/** The panel's state. It lasts as long as the window: closing only hides the panel. */
export class Studio {
  readonly api: StudioApi;
  readonly render: () => void;
  readonly frame = createSandboxedFrame(t("frame"));
  /** The file in the preview; after a save, the edited copy. */
  activeSourcePath = "";
  lastSaved: Pick<HtmlStudioSavedEdit, "editableHtmlPath"> | null = null;
  previewState: PreviewState = "empty";
  previewDevice: PreviewDevice = "desktop";
  /** New for each load, so it also tells whether a load is still the newest. */
  previewToken = "";
  previewLoadTimeout: ReturnType<typeof setTimeout> | undefined;
  /** How much longer than a usual page this one may take: it can have 128 MB, or a table of 100,000 cells. */
  patience = 1;
  editorReady = false;
  imageCount = 0;
  editableTextCount = 0;
  editing = false;
  selectedImageId = "";
  /** Where the floating button is, in the frame's own pixels. */
  contextPoint: Point | null = null;
  saving = false;
  page: StudioPage | null = null;
  /** Of the active file's text, as it was read or saved last. */
  digest = "";
  edits = new PageEdits({ texts: [] });
  /** With which edits the page was last lost and loaded again; a page that is lost once more with the same ones stays away. */
  editsAtLoss: PageEdits["last"];
  /** The project into whose build the page belongs. */
  project: HtmlStudioProject | null = null;
  /** The page's own scripts draw its texts again in the browser, and would put the old ones back. */
  isRedrawn = false;
  /** The user knows what becomes of an edited copy, and edits this page all the same. */
  isWarned = false;
  /** The user has chosen that over an edited copy, which the next build would remove. */
  prefersProject = false;
  isBuilding = false;
  /** Worded at each render, in the language of the moment. */
  status: () => string = () => "";

  constructor(api: StudioApi, render: () => void) {
    this.api = api;
    this.render = render;
  }

  /** An edited copy of a page that is redrawn would not show the edits. */
  get savesIntoProject(): boolean {
    return this.project?.canRebuild === true && (this.isRedrawn || this.prefersProject);
  }

  get hasUnsavedChanges(): boolean {
    return this.edits.isUnsaved;
  }

  get isValid(): boolean {
    return isHtmlStudioSourcePath(this.activeSourcePath);
  }

  get isBusy(): boolean {
    return this.previewState === "loading" || this.saving;
  }

  get hasEditableContent(): boolean {
    return this.imageCount + this.editableTextCount > 0;
  }

  get isEditorAvailable(): boolean {
    return this.previewState === "ready" && this.editorReady && this.hasEditableContent;
  }

  get canReplace(): boolean {
    return !this.isBusy && this.editing && this.selectedImageId !== "";
  }

  /** Shows a text in the status line, or clears it, and renders. */
  say(key?: TextKey, reason = ""): void {
    this.status = () => (key ? t(key, { reason }) : "");
    this.render();
  }

  /** Returns false if there is no preview to hear it. The page's scripts can hear it too, so it has no token. */
  postEditorCommand(command: EditorCommand): boolean {
    return this.frame.post({ editorCommand: command });
  }
}
