import type {
  SecurityCenterSnapshot,
  SecurityCenterUpdate,
  SecuritySection,
} from "../../../shared/approvals/security-center.ts";
import { isRevisionConflict } from "../revision-conflict.ts";
import { newRuleProblem, presentError, type RuleGroup, type SecurityRuleIntent, updateFor } from "./security-rules.ts";
import type { Message } from "./texts.ts";

export interface SecurityCenterServices {
  getSettings(): Promise<SecurityCenterSnapshot>;
  updateSettings(request: SecurityCenterUpdate): Promise<SecurityCenterSnapshot>;
}

export interface SecurityRuleDraft {
  value: string;
  error: Message | null;
}

/** The rules as the page knows them, and the user's edits on their way to the host, one at a time. */
export class SecurityCenterState {
  readonly #services: SecurityCenterServices;
  readonly #paint: () => void;
  /** A group's editor is open while it has a draft. */
  readonly drafts = new Map<RuleGroup, SecurityRuleDraft>();
  snapshot: SecurityCenterSnapshot | null = null;
  page: SecuritySection | "hub" = "hub";
  /** The section whose reset waits for confirmation. */
  resetting: SecuritySection | null = null;
  activity: "reading" | "saving" | null = null;
  /** The snapshot is known to be outdated or missing. */
  refreshRequired = false;
  /** The last change that failed, held for a retry. */
  failed: SecurityRuleIntent | null = null;
  status: Message | null = null;

  constructor(services: SecurityCenterServices, paint: () => void) {
    this.#services = services;
    this.#paint = paint;
  }

  get canChange(): boolean {
    return this.snapshot !== null && this.activity === null;
  }

  async read(): Promise<void> {
    if (this.activity) return;
    this.#report("reading", ["loading"]);
    try {
      await this.#refresh();
      this.#report(null, null);
    } catch (error) {
      this.#report(null, presentError(error));
    }
  }

  async saveDraft(group: RuleGroup): Promise<void> {
    const draft = this.drafts.get(group);
    if (!draft || !this.snapshot || this.activity) return;
    const value = draft.value.trim();
    draft.error = newRuleProblem(this.snapshot, group, value);
    if (draft.error) this.#paint();
    else await this.apply({ action: "add", group, value });
  }

  /** With what is said of it: a refused rule is no longer to be retried. */
  dropDraft(group: RuleGroup): void {
    this.drafts.delete(group);
    if (this.failed?.action !== "add" || this.failed.group !== group) return;
    this.failed = null;
    this.status = null;
  }

  async apply(intent: SecurityRuleIntent): Promise<void> {
    if (!this.snapshot || this.activity) return;
    this.failed = null;
    this.#report("saving", ["saving"]);
    try {
      if (this.refreshRequired) await this.#refresh();
      this.snapshot = await this.#services.updateSettings(updateFor(this.snapshot, intent));
    } catch (error) {
      await this.#keepFailure(intent, error);
      return;
    }
    // What the user has typed on meanwhile stays.
    if (intent.action === "add" && this.drafts.get(intent.group)?.value.trim() === intent.value) {
      this.drafts.delete(intent.group);
    }
    if (intent.action === "reset") this.resetting = null;
    this.#report(null, ["saved"]);
  }

  async #keepFailure(intent: SecurityRuleIntent, error: unknown): Promise<void> {
    const message = presentError(error);
    this.failed = intent;
    const draft = intent.action === "add" ? this.drafts.get(intent.group) : undefined;
    if (draft) draft.error = message;
    // If this read fails as well, `refreshRequired` stays set and the retry reads first.
    if (isRevisionConflict(error)) await this.#refresh().catch(() => {});
    this.#report(null, message);
  }

  async #refresh(): Promise<void> {
    try {
      this.snapshot = await this.#services.getSettings();
      this.refreshRequired = false;
    } catch (error) {
      this.refreshRequired = true;
      throw error;
    }
  }

  #report(activity: SecurityCenterState["activity"], status: Message | null): void {
    this.activity = activity;
    this.status = status;
    this.#paint();
  }
}
