/*
 * Checks how a failure becomes an account error: first by the code that the host put behind the
 * marker, then by the words of the message. The tables pin down when the code is ignored and which
 * wording decides instead.
 */
import { expect, test } from "vitest";
import { accountErrorMarker } from "../../../../shared/account/account-errors.ts";
import { accountConnectionErrorFromUnknown, readAccountIpcError } from "./account-errors.ts";

/**
 * Mimics a host's failure as it reaches the page, with other text before the marker, so the reader
 * has to search for it.
 */
const transported = (text: string) =>
  new Error(`Error invoking remote method 'account:connect-account': Error: ${accountErrorMarker}${text}`);

test("the host's code and request number are read out of the message", () => {
  const failure = transported('{"code":"rate_limited","supportId":"request-7"}');
  expect(readAccountIpcError(failure)).toMatchObject({ code: "rate_limited", supportId: "request-7", retryable: true });
  // A support id that looks like a key is dropped, while the code beside it still counts.
  expect(readAccountIpcError(transported('{"code":"invalid_api_key","supportId":"sk-0123456789"}'))).toEqual({
    code: "invalid_api_key",
    message: "Corvanta could not complete the Velmora connection.",
    retryable: false,
  });
});

// The last row holds a valid code, but its padding takes the message over the limit of 1,024
// characters.
test.each([
  ["no error", '{"code":"rate_limited"}'],
  ["no marker", new Error('{"code":"rate_limited"}')],
  ["an unknown code", transported('{"code":"other"}')],
  ["broken JSON", transported('{"code":')],
  ["null", transported("null")],
  ["an overlong message", transported(`{"code":"rate_limited"}${" ".repeat(1_024)}`)],
])("%s carries no account error", (_, failure) => {
  expect(readAccountIpcError(failure)).toBeNull();
});

// "503" counts as a service error only as a number of its own, so "15031" falls through to
// `persistence_failed`. In the last row the message is too long for its code to be read, and the
// word "network" decides.
test.each([
  ["The service rejected this\nAPI key", "invalid_api_key"],
  ["The request timed out", "network_unavailable"],
  ["Answered with 503", "service_unavailable"],
  ["Answered with 15031", "persistence_failed"],
  ["The model list is empty", "catalog_invalid"],
  ["Secure storage is locked", "secure_storage_unavailable"],
  ["The credential can't be read", "credential_corrupt"],
  ["No workspace", "workspace_setup_required"],
  [`${accountErrorMarker}{"code":"rate_limited"} network ${" ".repeat(1_024)}`, "network_unavailable"],
])("%s means %s", (words, code) => {
  expect(accountConnectionErrorFromUnknown(new Error(words)).code).toBe(code);
});
