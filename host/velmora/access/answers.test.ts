import { expect, test } from "vitest";
import { accountFrom } from "./access-client.ts";
import { VelmoraAccessError } from "./account-errors.ts";
import { boundedJson } from "./gateway-request.ts";
import { safeAccountIpcError } from "./ipc-error.ts";
import { parseVelmoraModelRows } from "./model-rows.ts";

test("a body is read up to its bound, also when it doesn't tell its length", async () => {
  const { signal } = new AbortController();
  await expect(boundedJson(new Response('"123"'), 5, signal)).resolves.toBe("123");
  await expect(boundedJson(new Response('"1234"'), 5, signal)).rejects.toMatchObject({ code: "catalog_invalid" });
});

test("a row keeps what is valid of its members, and the first of equal ids wins", () => {
  const rows = parseVelmoraModelRows({
    code: 200,
    data: [
      { id: "a", supported_endpoint_types: ["OpenAI", "openai", "Anthropic"], owned_by: "x\u0007", context_window: 0 },
      { id: "a", owned_by: "second" },
      { id: "b", owned_by: "maker", supports_tools: "yes", tool_contract_version: "v1" },
    ],
  });
  expect(rows).toEqual([
    { id: "a", supported_endpoint_types: ["openai", "anthropic"] },
    { id: "b", owned_by: "maker", tool_contract_version: "v1" },
  ]);
});

test.each([
  [
    { id: 42, name: " Ada " },
    { id: "42", name: "Ada" },
  ],
  [
    { id: "u-1", name: "n".repeat(129) },
    { id: "u-1", name: null },
  ],
  [
    { id: "u-1", name: "the key is the-key-itself" },
    { id: "u-1", name: null },
  ],
  [{ id: "u-the-key-itself", name: "Ada" }, null],
  [undefined, null],
])("the owner %j reads %j", (account, expected) => {
  expect(accountFrom({ success: true, data: { account } }, "the-key-itself")).toEqual(expected);
});

test.each([
  [new VelmoraAccessError("rate_limited", { supportId: "r-1" }), '{"code":"rate_limited","supportId":"r-1"}'],
  [Object.assign(new Error("/home/ada/secret"), { code: "ENOENT" }), '{"code":"persistence_failed"}'],
  [
    { code: "catalog_invalid", account: { error: { supportId: "r-2" } } },
    '{"code":"catalog_invalid","supportId":"r-2"}',
  ],
  [undefined, '{"code":"persistence_failed"}'],
])("the page hears no more of a failure than its code and request number", (failure, expected) => {
  expect(safeAccountIpcError(failure).message).toBe(`CORVANTA_ACCOUNT_ERROR:${expected}`);
});
