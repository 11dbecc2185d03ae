/*
 * Plans installs, keeps each plan in memory until its preview expires, and later carries it out by
 * its id; it also inspects and removes packages. An apply checks plan, root, authority and
 * conflicts before the request id is bound to its subject and the files are touched. Planning and
 * inspection wait for a single chain of recoveries, so a root has to be handed to `recover` before
 * they are called if its leftovers are to be settled first.
 */
import { dirname, resolve } from "node:path";
import {
  isSameFrozenInstall,
  isSkillFrozenInstall,
  type SkillInstallPreview,
} from "../../../shared/skills/skill-install.ts";
import type { SkillPackageIdentity } from "../../../shared/skills/skill-package.ts";
import type { SkillInstallReceipt, SkillRemoveReceipt } from "../../../shared/skills/skill-receipts.ts";
import { SingleFlight } from "../../core/single-flight.ts";
import { assertRequestId } from "../library/receipts.ts";
import { recoverSkillRoot } from "../library/recovery.ts";
import { withSkillRequest } from "../library/request-binding.ts";
import type { SkillPackageSource } from "../packages/read-package.ts";
import { ExpiringMap } from "./expiring-map.ts";
import { inspectPackage, type SkillInspection } from "./inspection.ts";
import { applyOnce, failedInstall } from "./install.ts";
import { planInstall, type SkillInstallPlan } from "./install-plan.ts";
import { removeOnce } from "./removal.ts";
import {
  isTrustedRoot,
  restoreSkillOverlay,
  type SkillInstallAuthority,
  type SkillRemovalAuthority,
  type SkillServiceOptions,
  type SkillTarget,
} from "./service-options.ts";

/**
 * When this many plans are held, `prepare` refuses a new one instead of dropping one that a user
 * may still be looking at.
 */
const MAX_PLANS = 128;

/** The one way in which packages enter, change in and leave the skill roots: with consent, and once per request id. */
export class SkillManagementService {
  readonly #options: SkillServiceOptions;
  readonly #plans = new ExpiringMap<SkillInstallPlan>();
  /** Identical applies share one run. */
  readonly #flights = new SingleFlight<SkillInstallReceipt, string>();
  /**
   * Starts out fulfilled, so planning works even if no recovery was ever requested.
   */
  #recovery = Promise.resolve();

  constructor(options: SkillServiceOptions) {
    this.#options = options;
  }

  /** Fulfilled when no recovery is under way. */
  get recovered(): Promise<void> {
    // This is the chain as it stands now; a `recover` called later puts a new promise in its
    // place.
    return this.#recovery;
  }

  /** Settles the transactions that a crash left in the root. Plans and inspections wait for it. */
  recover(root: string): Promise<void> {
    // Each recovery starts after the previous one has settled. The catch belongs to the chain: a
    // rejection left in it would fail every later `prepare` and `inspect`, also for other roots.
    this.#recovery = this.#recovery
      .then(() => recoverSkillRoot(root, (before, skillId) => restoreSkillOverlay(this.#options, before, skillId)))
      .catch((error) => console.warn(`[skills] The library ${root} could not be checked.`, error));
    return this.#recovery;
  }

  /** `enable` asks to enable the skill if it exists and is disabled. */
  async prepare(
    source: SkillPackageSource,
    target: SkillTarget,
    replaceSkillId?: string | null,
    enable = false,
  ): Promise<SkillInstallPreview> {
    await this.#recovery;
    const plan = await planInstall(this.#options, { source, target, replaceSkillId, enable });
    // Checked after planning, with no await before the entry is set, so parallel calls can't
    // exceed the limit together.
    if (this.#plans.size >= MAX_PLANS) throw new Error("SKILL_PREVIEW_LIMIT");
    this.#plans.set(plan.preview.planId, plan, Date.parse(plan.preview.expiresAt));
    // A copy goes out, because `apply` compares the authority with the stored preview and a
    // caller's change must not reach that one.
    return structuredClone(plan.preview);
  }

  /** Refusals are thrown; a failure of the install itself is a receipt. */
  async apply(
    planId: string,
    requestId: string,
    authority: SkillInstallAuthority,
    signal?: AbortSignal,
  ): Promise<SkillInstallReceipt> {
    const options = this.#options;
    assertRequestId(requestId);
    // The plan stays in the map after an apply, so a repeated request still finds it and can get
    // its earlier receipt.
    const plan = this.#plans.get(planId);
    if (!plan) throw new Error("SKILL_PLAN_EXPIRED");
    const { preview } = plan;
    const { targetRoot, targetPath, identity } = preview;
    if (!isTrustedRoot(options, targetRoot)) throw new Error("SKILL_TARGET_CHANGED");
    // Both tests are needed: the first ties the authority to this very preview, the second asks
    // the host whether it accepts the authority. Previews copied into another plan's authority
    // pass the first alone.
    const namesPlan = authority.previews.some((one) => isSkillFrozenInstall(one) && isSameFrozenInstall(one, preview));
    if (!namesPlan || !options.validateAuthority(authority, preview)) throw new Error("SKILL_AUTHORITY_MISMATCH");
    if (preview.conflicts.length > 0) throw new Error("SKILL_INSTALL_CONFLICT");

    // The plan id is left out, so two plans for the same package and target share one run under
    // the same request id.
    const key = `${targetPath}:${requestId}:${JSON.stringify(identity)}`;
    return this.#flights.run(key, () =>
      withSkillRequest(targetRoot, requestId, { kind: "install", targetPath, identity }, () =>
        applyOnce(options, plan, requestId, signal).catch((error) => failedInstall(options, preview, requestId, error)),
      ),
    );
  }

  async inspect(identity: SkillPackageIdentity, target: SkillTarget): Promise<SkillInspection> {
    await this.#recovery;
    return inspectPackage(this.#options, identity, target);
  }

  async remove(
    skillId: string,
    requestId: string,
    authority: SkillRemovalAuthority,
    signal?: AbortSignal,
  ): Promise<SkillRemoveReceipt> {
    const options = this.#options;
    // An authority for one skill can't be used to remove another, even if it is valid in itself.
    if (!options.validateRemoval(authority) || authority.skillId !== skillId)
      throw new Error("SKILL_AUTHORITY_MISMATCH");
    // Resolving comes first so that `dirname` sees the real parent: `/a/skills/../x` becomes
    // `/a/x`, and the root to be checked is `/a`, not `/a/skills/..`.
    const targetPath = resolve(authority.targetPath);
    const root = dirname(targetPath);
    if (!isTrustedRoot(options, root)) throw new Error("SKILL_TARGET_ROOT_UNTRUSTED");
    // The digest is part of the subject, so the request id is bound to the content that the
    // authority covers, not just to the path.
    return withSkillRequest(root, requestId, { kind: "remove", targetPath, digest: authority.digest }, () =>
      removeOnce(options, requestId, authority, signal),
    );
  }
}
