import { expect, test } from "vitest";
import { chatCompletionsAddress, providerAddress, responsesAddress } from "./provider-address.ts";

test.each([
  ["https://a.example", "https://a.example/v1/chat/completions", "https://a.example/v1/models"],
  [" https://a.example/v1/ ", "https://a.example/v1/chat/completions", "https://a.example/v1/models"],
  [
    "https://a.example/api/paas/v4",
    "https://a.example/api/paas/v4/chat/completions",
    "https://a.example/api/paas/v4/models",
  ],
  ["https://a.example/v1/chat/completions", "https://a.example/v1/chat/completions", "https://a.example/v1/models"],
  [
    "https://a.example/openai/deployments/m",
    "https://a.example/openai/deployments/m/chat/completions",
    "https://a.example/openai/deployments/m/v1/models",
  ],
])("%s answers at %s and %s", (baseUrl, chat, models) => {
  expect(chatCompletionsAddress(baseUrl)).toBe(chat);
  expect(providerAddress(baseUrl, "/v1/models")).toBe(models);
});

test.each([
  ["openai-codex", "https://a.example/backend", "https://a.example/backend/responses"],
  ["openai-compatible", "https://a.example", "https://a.example/v1/responses"],
])("%s takes Responses at %s", (kind, baseUrl, address) => {
  expect(responsesAddress({ id: "", kind, name: "", baseUrl, apiKey: "", model: "", enabled: true })).toBe(address);
});
