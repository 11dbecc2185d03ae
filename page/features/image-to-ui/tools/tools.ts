import type { ImageToUiSelection } from "../../../../shared/image-to-ui/documents.ts";
import type {
  ImageToUiCapture,
  ImageToUiGeneratedAsset,
  ImageToUiGenerateRequest,
  ImageToUiProposal,
} from "../../../../shared/image-to-ui/operations.ts";
import { expectDialog } from "../../../controls/floating/dialog-moment.ts";
import { t } from "../texts.ts";
import type { Workbench } from "../work/workbench.ts";
import { type AssetOrder, forgetAssetOrder, keepAssetOrder, readAssetOrder } from "./asset-order.ts";
import { type Point, regionOf } from "./region.ts";

type Context = Pick<Workbench, "requirement" | "html" | "document" | "revision" | "isDirty">;
type Host = Context &
  Pick<
    Workbench,
    "api" | "ask" | "say" | "changed" | "edit" | "isBusy" | "mode" | "viewport" | "variantCount" | "assetBudget"
  >;

export interface Proposal {
  state: "asked" | "ready" | "failed" | "applied";
  /** The text for which it was asked. */
  before: string;
  answer?: ImageToUiProposal;
}

interface Capture extends ImageToUiCapture {
  documentId: string;
  revisionId: string;
}

/** What helps with the page that is shown. An answer for another page, or for a text that has changed, is dropped. */
export class Tools {
  readonly #host: Host;
  #epoch = 0;
  /** What is under way. */
  working: "proposal" | "asset" | "export" | "capture" | null = null;
  instruction = "";
  proposal: Proposal | null = null;
  assetPrompt = "";
  /** The data address of the last picture. */
  asset: string | null = null;
  /** An earlier window has ordered it and put it into no page. */
  isAssetRecovered = false;
  /** Set while an area is being chosen. */
  capture: Capture | null = null;
  selection: ImageToUiSelection | null = null;

  constructor(host: Host) {
    this.#host = host;
  }

  /** Whatever was asked belongs to another page now. */
  invalidate(): void {
    this.#epoch += 1;
    this.proposal = null;
    this.capture = null;
    this.selection = null;
  }

  /** Why a generation has to wait; empty if it doesn't. */
  reasonToWait(): string {
    const state = this.proposal?.state;
    return state === "asked" || state === "ready" ? t("decideProposal") : "";
  }

  /** What belongs to a generation beyond the requirement. */
  request(): Pick<ImageToUiGenerateRequest, "selection" | "variantCount" | "assetBudget"> {
    const { variantCount, assetBudget } = this.#host;
    return { variantCount, assetBudget, ...(this.selection && { selection: this.selection }) };
  }

  async propose(): Promise<void> {
    const instruction = this.instruction.trim();
    if (!instruction) return;
    await this.#work("proposal", async (host) => {
      const epoch = ++this.#epoch;
      const context = contextOf(host);
      const prompt = context.requirement;
      const proposal: Proposal = { state: "asked", before: prompt };
      this.proposal = proposal;
      host.changed();
      const isWanted = () => epoch === this.#epoch && this.proposal === proposal;
      expectDialog();
      const answer = await host.ask(
        () => host.api.proposeRevision({ prompt, instruction }),
        "proposalFailed",
        isWanted,
      );
      if (!isWanted()) return;
      if (!isSame(context, host)) {
        this.proposal = null;
        return host.say(t("promptChanged"));
      }
      this.proposal = answer ? { ...proposal, state: "ready", answer: answer.value } : { ...proposal, state: "failed" };
    });
  }

  applyProposal(): void {
    const { proposal } = this;
    if (proposal?.state !== "ready" || !proposal.answer || this.#host.requirement !== proposal.before) {
      this.#host.say(t("proposalStale"));
      return;
    }
    this.proposal = { ...proposal, state: "applied" };
    this.#host.requirement = proposal.answer.proposedPrompt;
    this.#host.say(t("applied"), "success");
  }

  undoProposal(): void {
    const { proposal } = this;
    if (proposal?.state !== "applied" || this.#host.requirement !== proposal.answer?.proposedPrompt) {
      this.#host.say(t("notUndone"));
      return;
    }
    this.proposal = null;
    this.#host.requirement = proposal.before;
  }

  discardProposal(): void {
    this.#epoch += 1;
    this.proposal = null;
    this.#host.changed();
  }

  async generateAsset(): Promise<void> {
    const prompt = this.assetPrompt.trim();
    if (!prompt) return;
    await this.#work("asset", async (host) => {
      const jobId = crypto.randomUUID();
      const { document, revision } = host;
      const order = { jobId, prompt, documentId: document?.id ?? null, revisionId: revision?.id ?? null };
      keepAssetOrder(order);
      const made = await host.ask(() => host.api.generateAsset({ prompt, jobId }), "assetFailed");
      if (!made) return forgetAssetOrder();
      keepAssetOrder({ ...order, isShown: true });
      // It has been paid for and fits any page, so it stays whatever the user has typed or opened meanwhile.
      this.asset = addressOf(made.value);
      host.say(t("assetReady"), "success");
    });
  }

  /** What an earlier window was waiting for. */
  get interruptedAssetOrder(): AssetOrder | undefined {
    const order = readAssetOrder();
    return this.working === "asset" || order?.isShown ? undefined : order;
  }

  /** Brings back the last picture, which the page has forgotten, and waits for one that is still being made. */
  async findAsset(): Promise<void> {
    if (this.asset || this.working) return;
    const host = this.#host;
    const order = readAssetOrder();
    const awaited = this.interruptedAssetOrder;
    if (order) Object.assign(this, { assetPrompt: order.prompt, isAssetRecovered: true });
    if (awaited) this.working = "asset";
    host.changed();
    const answer = await host.api.latestAsset().catch(() => undefined);
    const found = answer?.ok ? answer.value : null;
    if (found) this.asset = addressOf(found);
    if (!awaited) return host.changed();
    this.working = null;
    if (found?.jobId === awaited.jobId) {
      keepAssetOrder({ ...awaited, isShown: true });
      host.say(t("assetReady"), "success");
    } else {
      forgetAssetOrder();
      host.say(t("assetLost"), "error");
    }
  }

  insertAsset(): void {
    const { html, isBusy } = this.#host;
    if (!this.asset || !html || isBusy) return;
    const page = new DOMParser().parseFromString(html, "text/html");
    const image = Object.assign(page.createElement("img"), { src: this.asset, alt: "" });
    image.style.maxWidth = "100%";
    page.body.append(image);
    this.#host.edit(`<!doctype html>\n${page.documentElement.outerHTML}`);
    forgetAssetOrder();
    this.#host.say(t("assetInserted"));
  }

  async exportZip(): Promise<void> {
    const { document, revision, isDirty } = this.#host;
    if (!document || !revision) return;
    if (isDirty) return this.#host.say(t("saveBeforeZip"));
    await this.#work("export", async (host) => {
      const epoch = this.#epoch;
      const isWanted = () => epoch === this.#epoch;
      const request = { documentId: document.id, revisionId: revision.id };
      const exported = await host.ask(() => host.api.exportZip(request), "zipFailed", isWanted);
      if (!exported?.value || !isWanted()) return;
      const { path, complete, unresolved } = exported.value;
      if (complete) host.say(t("zipExported", { path }), "success");
      else host.say(t("zipIncomplete", { path, missing: unresolved.join("、") }));
    });
  }

  /** Shows a capture of the saved page, on which the user draws the area that should change. */
  async captureRevision(): Promise<void> {
    const { document, revision, isDirty } = this.#host;
    if (!document || !revision) return;
    if (isDirty) return this.#host.say(t("saveBeforeRefining"));
    await this.#work("capture", async (host) => {
      const isWanted = this.#watch(host);
      const request = { documentId: document.id, revisionId: revision.id };
      const captured = await host.ask(() => host.api.captureRevision(request), "captureFailed", isWanted);
      if (captured && isWanted()) this.capture = { ...captured.value, ...request };
    });
  }

  /** Takes two corners as shares of the picture's width and height. A click chooses nothing. */
  selectRegion(from: Point, to: Point): void {
    const { capture } = this;
    const picture = capture?.images[this.#host.viewport === "desktop" ? 0 : 1];
    const rect = picture && regionOf(from, to, picture);
    if (!capture || !rect) return;
    const { documentId, revisionId, contentHash } = capture;
    const { width, height } = picture;
    this.selection = { documentId, revisionId, contentHash, viewport: { width, height }, rect };
    this.capture = null;
    this.#host.say(t("regionChosen"));
  }

  dropRegion(): void {
    this.capture = null;
    this.selection = null;
    this.#host.changed();
  }

  #watch(host: Host): () => boolean {
    const epoch = this.#epoch;
    const context = contextOf(host);
    return () => epoch === this.#epoch && isSame(context, host);
  }

  /** One piece of work at a time, and none while the panel is busy. */
  async #work(name: NonNullable<Tools["working"]>, run: (host: Host) => Promise<void>): Promise<void> {
    const host = this.#host;
    if (this.working || host.isBusy) return;
    this.working = name;
    host.changed();
    try {
      await run(host);
    } finally {
      this.working = null;
      host.changed();
    }
  }
}

const addressOf = ({ data }: ImageToUiGeneratedAsset) => `data:image/png;base64,${data}`;

const contextOf = ({ requirement, html, document, revision, isDirty }: Context): Context => ({
  requirement,
  html,
  document,
  revision,
  isDirty,
});

const isSame = (before: Context, now: Context) =>
  (Object.keys(before) as (keyof Context)[]).every((key) => before[key] === now[key]);
