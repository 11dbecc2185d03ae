import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import type {
  ImageToUiDocument,
  ImageToUiDocumentSummary,
  ImageToUiInput,
  ImageToUiRevision,
} from "../../../../shared/image-to-ui/documents.ts";
import type { ImageToUiResult } from "../../../../shared/image-to-ui/operations.ts";
import type { ImageToUiStack } from "../../../../shared/image-to-ui/stacks.ts";
import { askInDialog } from "../../../controls/floating/dialog.ts";
import { failureText } from "../failure-texts.ts";
import { type TextKey, t } from "../texts.ts";
import { Tools } from "../tools/tools.ts";
import { Environment } from "./environment.ts";
import { forgetCode, keepCode, keptCode } from "./kept-code.ts";
import { restoreTypedTexts } from "./typed-texts.ts";

export type ImageToUiApi = CorvantaApi["imageToUi"];
export type Tone = "neutral" | "success" | "error";

export interface FollowedJob {
  id: string;
  text: string;
  since: number;
  isCancelling: boolean;
}

/** What the panel shows and what the user has typed. Whatever lasts is with the host. */
export class Workbench {
  readonly api: ImageToUiApi;
  readonly changed: () => void;
  readonly environment: Environment;
  readonly tools: Tools;

  projects: ImageToUiDocumentSummary[] = [];
  document: ImageToUiDocument | null = null;
  revision: ImageToUiRevision | null = null;
  /** The page in the editor. */
  html = "";
  isDirty = false;
  /** The edits in it outlast the window. */
  isKept = true;
  /** A call is under way that must not meet another. */
  isBusy = false;
  job: FollowedJob | null = null;
  status: { text: string; tone: Tone } = { text: "", tone: "neutral" };

  tab: "preview" | "code" = "preview";
  viewport: "desktop" | "phone" = "desktop";
  mode: "image" | "text" = "image";
  stack: ImageToUiStack = "html_css";
  variantCount: 1 | 2 = 1;
  assetBudget = 0;
  prompt = "";
  /** What a shown version should become. */
  followUp = "";
  inputs: ImageToUiInput[] = [];
  /** The addresses of the chosen files, in the order of the inputs. */
  pictures: string[] = [];
  isUploading = false;
  /** Versions that were opened in the preview window. */
  readonly previewed = new Set<string>();

  constructor(api: ImageToUiApi, changed: () => void) {
    this.api = api;
    this.changed = changed;
    this.environment = new Environment(api, changed);
    this.tools = new Tools(this);
  }

  /** A generated version is changed by a further requirement; an imported one is a model for a new project. */
  get isRefinable(): boolean {
    return this.revision?.generation !== undefined;
  }

  get requirement(): string {
    return this.isRefinable ? this.followUp : this.prompt;
  }

  set requirement(text: string) {
    if (this.isRefinable) this.followUp = text;
    else this.prompt = text;
    this.changed();
  }

  get revisionKey(): string {
    return this.document && this.revision ? `${this.document.id}:${this.revision.id}` : "";
  }

  say(text: string, tone: Tone = "neutral"): void {
    this.status = { text, tone };
    this.changed();
  }

  /** Resolves to the value, or to undefined once the user has been told of the failure. */
  async ask<Value>(
    call: () => Promise<ImageToUiResult<Value>>,
    fallback: TextKey,
    isWanted = () => true,
  ): Promise<{ value: Value } | undefined> {
    try {
      const answer = await call();
      if (answer.ok) return answer;
      if (isWanted()) this.say(failureText(answer, fallback), answer.code === "cancelled" ? "neutral" : "error");
    } catch (error) {
      console.warn("An operation of the generator failed:", error);
      if (isWanted()) this.say(t(fallback), "error");
    }
    return undefined;
  }

  /** Does nothing while something else is under way. */
  async whileBusy(work: () => Promise<unknown>): Promise<void> {
    if (this.isBusy) return;
    this.isBusy = true;
    this.changed();
    try {
      await work();
    } finally {
      this.isBusy = false;
      this.changed();
    }
  }

  /** Resolves to true if nothing is lost, or the user agrees to lose it. */
  async mayLoseChanges(question: TextKey): Promise<boolean> {
    if (!this.isDirty) return true;
    const { revision, html } = this;
    const answer = await askInDialog({
      title: t("unsavedTitle"),
      text: t(question),
      actions: [
        { answer: "lose", label: t("loseChanges"), danger: true },
        { answer: "stay", label: t("keepEditing") },
      ],
    });
    // Something else may have happened behind the question.
    const mayLose = answer === "lose" && !this.isBusy && revision === this.revision && html === this.html;
    if (mayLose) forgetCode(this);
    return mayLose;
  }

  showDocument(document: ImageToUiDocument, tab: Workbench["tab"] = "preview"): void {
    const { revisions, schemaVersion: _, ...summary } = document;
    const isOpened = document.id !== this.document?.id;
    this.document = document;
    this.projects = [summary, ...this.projects.filter(({ id }) => id !== document.id)].sort((a, b) =>
      b.updatedAt.localeCompare(a.updatedAt),
    );
    this.tab = tab;
    this.showRevision(revisions.at(-1) ?? null, isOpened);
  }

  /** `isOpened` says that another project is shown than before. */
  showRevision(revision: ImageToUiRevision | null, isOpened = false): void {
    this.revision = revision;
    const kept = keptCode(this);
    this.html = kept ?? revision?.html ?? "";
    this.isDirty = kept !== null;
    this.tools.invalidate();
    if (isOpened) restoreTypedTexts(this);
    this.changed();
  }

  edit(html: string): void {
    this.html = html;
    this.isDirty = true;
    this.isKept = keepCode(this);
    this.changed();
  }

  dropInputs(): void {
    for (const address of this.pictures) URL.revokeObjectURL(address);
    this.inputs = [];
    this.pictures = [];
  }
}
