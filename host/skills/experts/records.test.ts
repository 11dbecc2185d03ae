/*
 * Pins down the pure rules behind expert preparations: how request ids are derived, how
 * requirements are normalized, which plans an approval covers and which stored records are
 * accepted. The tables vary one valid plan or record by a few members at a time, so a failing row
 * points to the rule that changed.
 */
import { expect, test } from "vitest";
import type { SkillFrozenInstall } from "../../../shared/skills/skill-install.ts";
import { approvedInstallCovers } from "./preparation/install-coverage.ts";
import { isExpertPreparation } from "./preparation/preparation-record.ts";
import { canonicalRequirements, expertInstallRequestId } from "./preparation/required-packages.ts";

const identity = { packageId: "b", version: "1.0.0", digest: `sha256:${"0".repeat(64)}` };
const plan: SkillFrozenInstall = {
  planId: "plan",
  identity,
  scope: "personal",
  targetRoot: "/skills",
  targetPath: "/skills/b",
  operation: "install",
  needsEnable: false,
  runtimeRequirements: [{ kind: "node", modules: ["fs", "os"] }],
};

// The ids are literals on purpose: reordering or adding members in the hashed array would change
// them, and a repeated install would no longer find its receipt. The two differ by the attempt
// alone.
test("request ids stay what stored receipts know them as", () => {
  const ids = [1, 2].map((attempt) =>
    expertInstallRequestId("p", { packageId: "a", version: "1", digest: "d" }, attempt),
  );
  expect(ids).toEqual(["8acb2c52-4d03-50b8-abd6-3771d7379c28", "79c02379-01eb-51cb-999c-71565450ee21"]);
});

// The input b, a, b gives a, b. The same package id with two versions throws instead of letting
// one win.
test("requirements are sorted, once each, and may not contradict each other", () => {
  const other = { ...identity, packageId: "a" };
  expect(canonicalRequirements([identity, other, identity])).toEqual([other, identity]);
  expect(() => canonicalRequirements([identity, { ...identity, version: "2.0.0" }])).toThrow(
    "EXPERT_REQUIREMENT_CONFLICT",
  );
});

// The plan's id and the order or repetition of modules don't matter. A different module set does,
// even a smaller one, and so do enabling, the target path and the version.
test.each<[Partial<SkillFrozenInstall>, boolean]>([
  [{ planId: "later", runtimeRequirements: [{ kind: "node", modules: ["os", "fs", "os"] }] }, true],
  [{ runtimeRequirements: [{ kind: "node", modules: ["fs"] }] }, false],
  [{ needsEnable: true }, false],
  [{ targetPath: "/skills/c" }, false],
  [{ identity: { ...identity, version: "1.0.1" } }, false],
])("an approval covers a plan with %j: %s", (change, isCovered) => {
  expect(approvedInstallCovers(plan, { ...plan, ...change })).toBe(isCovered);
});

// Row three fails because a retry must come from an earlier attempt, and 1 isn't below 1. Row four
// has a retry id without the attempt it came from. The state "provider_started" fails as
// providerStartedAt is still null, and the last row has a plan for b while just a is required.
test.each([
  [{}, true],
  [{ attempt: 2, retryFromAttempt: 1, retryMutationId: "m" }, true],
  [{ retryFromAttempt: 1, retryMutationId: "m" }, false],
  [{ retryMutationId: "m" }, false],
  [{ approvedAt: null }, false],
  [{ state: "provider_started" }, false],
  [{ sessionId: "other" }, false],
  [{ requirements: [identity, identity] }, false],
  [{ requirements: [{ ...identity, packageId: "a" }] }, false],
])("a stored preparation with %j is valid: %s", (change, isValid) => {
  // Valid as it stands: an installing record needs approvedAt, but providerStartedAt may still be
  // null.
  const now = new Date().toISOString();
  const expertContext = { expertId: "e", expertVersion: "1", profileDigest: "d" };
  const stored = {
    schemaVersion: 1,
    id: "p",
    sessionId: "s",
    operationId: "o",
    submissionId: "u",
    turnMessageId: "t",
    workspacePath: "",
    submission: { sessionId: "s", prompt: "Go", expertContext, attachments: [], frozenRoute: null },
    requirements: [identity],
    previews: [plan],
    receipts: [],
    state: "installing",
    attempt: 1,
    providerStartedAt: null,
    approvalId: "a",
    approvedAt: now,
    createdAt: now,
    updatedAt: now,
  };
  expect(isExpertPreparation({ ...stored, ...change }, "s")).toBe(isValid);
});
