/*
 * Checks that recoverBilling still looks up a receipt that changes while an earlier lookup is
 * under way. Three submitted receipts are stored, and the mocked lookup of the first patches the
 * second. All three must be asked for, in order.
 */
import { expect, test, vi } from "vitest";
import { openBilling } from "../../../shared/account/media-billing.ts";
import { VelmoraMediaProvider } from "../media-client/media-provider.ts";
import { velmoraCredentialFingerprint } from "../stores/velmora-credential.ts";
import { recoverBilling } from "./billing-recovery.ts";
import { VelmoraMediaReceiptStore } from "./receipt-store.ts";

test("a generation that goes on during the lookups keeps no other one from being looked up", async () => {
  const key = "sk-corvanta-practice-key";
  const ownerFingerprint = velmoraCredentialFingerprint(key, "production");
  const store = new VelmoraMediaReceiptStore({ persist() {}, now: () => 1 });
  const change = (id: string, patch: Parameters<typeof store.patch>[3]) =>
    store.patch(ownerFingerprint, id, store.get(ownerFingerprint, id)!.version, patch);
  for (const logicalTaskId of ["a", "b", "c"]) {
    const inputFingerprint = "b".repeat(64);
    const members = { sessionId: "s", kind: "image", model: "gpt-image-2-c", createdAt: 1 } as const;
    store.begin({ ...members, ownerFingerprint, logicalTaskId, inputFingerprint });
    change(logicalTaskId, { submission: "submitted", support: { velmoraTaskId: `task-${logicalTaskId}` } });
  }
  const provider = new VelmoraMediaProvider();
  const lookup = vi.spyOn(provider, "lookupBilling").mockImplementation(async (_key, { taskId }) => {
    // This lands while "a" is being looked up. recoverBilling reads "b" again before claiming it,
    // so the claim carries the version after this patch.
    if (taskId === "task-a") change("b", { generation: "generating" });
    return openBilling("unknown", { velmoraTaskId: taskId });
  });
  // The bare key counts as a production one, which matches the fingerprint above and lets the
  // ownership checks pass.
  await recoverBilling({ store, provider, currentCredential: async () => key }, key, provider, 10, "production");
  expect(lookup.mock.calls.map(([, { taskId }]) => taskId)).toEqual(["task-a", "task-b", "task-c"]);
});
