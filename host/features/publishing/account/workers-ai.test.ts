/*
 * Follows a pasted token against a practice service: it is saved, tested, kept over restarts,
 * blanked, and refused when it can't be encrypted. Each test but the last starts its own host, and
 * a restart gives a second one that knows only what the first has stored. The last test checks the
 * merging of a stored record without a host.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { practiceAccount, practiceApiToken } from "../../../../dev/cloudflare/stand-in-cloudflare.ts";
import { startPublishingHost } from "../publishing.fixture.ts";
import { mergeCloudflareConfig } from "./config-record.ts";

/**
 * Each save below starts from these three and adds only what it is about; a token that is left out
 * keeps its stored value.
 */
const names = { d1DatabaseName: null, r2BucketName: null, projectName: null };
/**
 * Padded with spaces, as a careless paste may be; the connection test has to succeed all the same.
 */
const pasted = { ...names, workersAccountId: practiceAccount.id, workersAiApiToken: ` ${practiceApiToken} ` };

test("a pasted token is tested, kept across saves and starts, and lies nowhere in the clear", async () => {
  const { host, folder, restart } = await startPublishingHost();
  expect(JSON.stringify(host.saveCloudflareConfig(pasted))).not.toContain(practiceApiToken);
  const { vectorDimension, message } = await host.testCloudflareWorkersAi();
  expect(message).toBe(`Workers AI 可用，向量维度 ${vectorDimension}。`);
  host.saveCloudflareConfig({ ...names, r2BucketName: "assets" });

  const later = restart();
  expect(later.getCloudflareConfig()).toMatchObject({
    workersAiCredentialConfigured: true,
    workersAiVectorDimension: vectorDimension,
    r2BucketName: "assets",
  });
  for (const file of readdirSync(folder, { recursive: true, withFileTypes: true }).filter((one) => one.isFile())) {
    expect(readFileSync(join(file.parentPath, file.name), "utf8")).not.toContain(practiceApiToken);
  }
  // A blank token, unlike one left out, removes the stored one and resets the time of the last
  // test.
  expect(later.saveCloudflareConfig({ ...names, workersAiApiToken: " " }).workersAiLastTestAt).toBeNull();
  expect(restart().getCloudflareConfig().workersAiCredentialConfigured).toBe(false);
});

test("a test names why it failed, and one of replaced settings records nothing", async () => {
  const { host, cloudflare } = await startPublishingHost();
  expect((await host.testCloudflareWorkersAi()).message).toMatch(/^请先在 Cloudflare 设置中/);
  host.saveCloudflareConfig({ ...pasted, workersAiApiToken: "wrong" });
  expect((await host.testCloudflareWorkersAi()).message).toContain("（authorization）");
  const { preferences } = host;
  host.preferences = { ...preferences, language: "en-US" };
  expect((await host.testCloudflareWorkersAi()).message).toMatch(/^[^\p{Script=Han}]*\(authorization\)\.$/u);
  host.preferences = preferences;

  host.saveCloudflareConfig(pasted);
  // Changes the model while the test's request is under way, so the answer belongs to settings
  // that no longer hold.
  cloudflare.behaviour.before = () =>
    void host.saveCloudflareConfig({ ...names, workersAiEmbeddingModel: "@cf/other" });
  expect((await host.testCloudflareWorkersAi()).message).toContain("设置已更改");
  expect(host.cloudflareConfig.workersAiLastTestAt).toBeNull();
});

test("embeddings never use the browser's credential, and transcription uses the pasted one only without a connector", async () => {
  const { host, cloudflare, connect, restart } = await startPublishingHost();
  await connect();
  await expect(host.requireWorkersAiCredentials()).rejects.toMatchObject({ code: "embedding_not_configured" });
  host.saveCloudflareConfig({ ...names, workersAiApiToken: practiceApiToken });
  // Once connected, transcription takes the connector's credentials although a pasted token is
  // stored.
  expect((await host.requireWorkersAiCredentials("transcription")).apiToken).not.toBe(practiceApiToken);
  cloudflare.settings.clientId = "";
  expect(await restart().requireWorkersAiCredentials("transcription")).toEqual({
    accountId: practiceAccount.id,
    apiToken: practiceApiToken,
  });
});

test("without secure storage a save with a token changes nothing", async () => {
  const { host, desktop } = await startPublishingHost();
  // Encrypting fails then, and the account ID saved along with the token must not be kept either.
  desktop.secureStorage.available = false;
  expect(() => host.saveCloudflareConfig(pasted)).toThrow("could not be updated");
  expect(host.getCloudflareConfig()).toMatchObject({ workersAccountId: null, workersAiCredentialConfigured: false });
});

test("a foreign record reads as the default, and loses its token", () => {
  const foreign = { authStatus: "yes", workersAiApiToken: "secret", workersAiVectorDimension: "8", accountId: " " };
  expect(mergeCloudflareConfig(foreign)).toEqual(mergeCloudflareConfig());
});
