/*
 * Exercises the receipt store through its public methods, mostly on a single receipt that
 * `openStore` creates. Its `patch` helper reads the newest version before each call, so a refusal
 * comes from the rule under test and not from a stale version. The cases run from repeated
 * creation and forbidden changes to billing claims, a failing write and a full store.
 */
import { expect, test, vi } from "vitest";
import { openBilling } from "../../../shared/account/media-billing.ts";
import { isVelmoraMediaReceiptState, type ReceiptInput } from "../../core/records/media-receipt-state.ts";
import type { ReceiptPatch } from "./receipt-rules.ts";
import { VelmoraMediaReceiptStore } from "./receipt-store.ts";

const owner = "a".repeat(64);
const input: ReceiptInput = {
  ownerFingerprint: owner,
  logicalTaskId: "t",
  sessionId: "s",
  kind: "image",
  model: "gpt-image-2-c",
  inputFingerprint: "b".repeat(64),
  createdAt: 1,
};
/**
 * `reported` is built on this id, so it is accepted only by a receipt whose support holds r-1.
 */
const support = { velmoraRequestId: "r-1" };
const reported = {
  ...openBilling("unknown", support),
  status: "reported",
  currency: "USD",
  actualAmount: 1,
  billingEventId: "9",
} as const;

/**
 * The default `persist` returns nothing, which the store takes as saved. With no `persist` at all,
 * the first write would throw.
 */
function openStore(persist = () => {}) {
  const store = new VelmoraMediaReceiptStore({ persist });
  store.begin(input);
  const latest = () => store.get(owner, "t")!;
  return { store, latest, patch: (patch: ReceiptPatch) => store.patch(owner, "t", latest().version, patch) };
}

test("only the first call creates a receipt, also across a restart", () => {
  // The trip through JSON stands in for a restart. This store gets no `persist`, so `begin` can
  // succeed only by finding the old receipt without writing.
  const store = new VelmoraMediaReceiptStore({ state: JSON.parse(JSON.stringify(openStore().store.snapshot())) });
  expect(store.begin(input).created).toBe(false);
  expect(() => store.begin({ ...input, inputFingerprint: owner })).toThrow("Velmora receipt input conflict");
  const { receipts } = store.snapshot();
  expect(isVelmoraMediaReceiptState({ schemaVersion: 1, receipts: [...receipts, ...receipts] })).toBe(false);
});

// Each row holds the expected message, a patch that is accepted and one that must then be refused.
// An empty first patch only raises the version.
test.each<[string, ReceiptPatch, ReceiptPatch]>([
  ["Invalid submission transition", { submission: "submitted" }, { submission: "intent" }],
  ["Invalid submission transition", { submission: "unknown" }, { submission: "submitted" }],
  ["Invalid generation transition", { generation: "succeeded" }, { generation: "failed" }],
  ["Delivered output is immutable", { delivery: "delivered", verifiedOutputPath: "/a" }, { verifiedOutputPath: "/b" }],
  ["Verified output path required", {}, { delivery: "delivered" }],
  ["Velmora support identity conflict", { support }, { support: { velmoraRequestId: "r-2" } }],
  ["Invalid exact billing evidence", { support: { velmoraRequestId: "r-2" } }, { billing: reported }],
  ["Reported billing is immutable", { support, billing: reported }, { billing: { ...reported, actualAmount: 2 } }],
  ["Invalid encrypted locator", {}, { locatorCiphertext: "HTTPS://images.invalid/a" }],
])("a receipt never lies about the past: %s", (message, first, second) => {
  const { patch, latest } = openStore();
  const before = patch(first);
  expect(() => patch(second)).toThrow(message);
  // Compares the whole receipt, so a refused patch may not even move the version or the time.
  expect(latest()).toEqual(before);
});

test("a later failure leaves a reported amount, and a stale version changes nothing", () => {
  const { store, patch } = openStore();
  patch({ support, billing: reported });
  expect(patch({ billing: openBilling("unknown"), submission: "unknown" })).toMatchObject({
    billing: reported,
    submission: "unknown",
  });
  // Creation gave version 1 and the two patches made it 3. The empty patch leaves the version as
  // the only cause of the error.
  expect(() => store.patch(owner, "t", 1, {})).toThrow("Velmora receipt version conflict");
});

test("a cost is looked up by one caller at a time, not before its time, and eight times at most", () => {
  const { store, patch, latest } = openStore();
  const claim = (now: number) => store.claimBilling(owner, "t", latest().version, now, now + 10);
  // The receipt's billing time is 1, so it has come, but there is no id to look the cost up by.
  expect(claim(10)).toBeNull();
  patch({ support });
  // Eight rounds, from 10 to 80. Each claim sets the next time to `now + 10`, which is exactly
  // when the next round starts.
  for (let now = 10; now <= 80; now += 10) {
    expect(claim(now)).not.toBeNull();
    // The time has long come, so only the claim that is still held can refuse this.
    expect(claim(1_000)).toBeNull();
    store.releaseBillingClaim(owner, "t");
    // The claim is released, but the next time is `now + 10`, one more than this.
    expect(claim(now + 9)).toBeNull();
  }
  expect(store.billingDue(owner, 1_000)).toEqual([]);
});

test("a write that fails shows no change and ends all later ones", () => {
  let writes = 0;
  const { store, patch, latest } = openStore(() => {
    // The first write is the `begin` in `openStore`, so the patch is the one that fails.
    if (++writes === 2) throw new Error("disk full");
  });
  expect(() => patch({ submission: "submitted" })).toThrow("disk full");
  expect(latest().submission).toBe("intent");
  expect(() => store.begin({ ...input, logicalTaskId: "u" })).toThrow("reload durable state");
});

test("a full store lets go of the generation that was settled first, and of none that is open", () => {
  const { store, patch } = openStore();
  const [open] = store.snapshot().receipts;
  // Billing is still pending here, but with no support id no cost can be looked up, so the receipt
  // counts as settled.
  const settled = patch({ delivery: "delivered", verifiedOutputPath: "/a", generation: "succeeded" });
  // With the two settled receipts these make 10,000, so each new one needs room. `open` was copied
  // before the patch and is therefore still unsettled.
  const others = Array.from({ length: 9_998 }, (_, index) => ({ ...open!, logicalTaskId: `open-${index}` }));
  const newer = { ...settled, logicalTaskId: "newer", updatedAt: settled.updatedAt! + 1 };
  const released = vi.fn();
  const full = new VelmoraMediaReceiptStore({
    state: { schemaVersion: 1, receipts: [...others, newer, settled] },
    persist: () => {},
    released,
  });
  const begin = (logicalTaskId: string) => full.begin({ ...input, logicalTaskId }).created;
  expect([begin("one"), begin("two")]).toEqual([true, true]);
  expect(released.mock.calls).toEqual([[settled], [newer]]);
  // Both settled receipts are gone, and "one" and "two" are open themselves.
  expect(() => begin("three")).toThrow("capacity");
  expect(isVelmoraMediaReceiptState(full.snapshot())).toBe(true);
});
