/*
 * Runs the account, credential and wallet stores on real files and checks both what they return
 * and what they leave on disk. The stores get a current path and, in some tests, an older one, so
 * that the order between the two can be seen. Test storage seals keys and wallets and can be
 * switched off. Reports of damaged files are shared by the stores through takeDamagedFiles, which
 * is why the sign-out test empties them before it checks for none.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { previousFile, takeDamagedFiles } from "../../core/storage/damaged-files.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { unconfiguredAccount, type VelmoraAccountState } from "../account/account-records.ts";
import { createTestStorage } from "../test-storage.fixture.ts";
import { createVelmoraAccountStore } from "./account-store.ts";
import { createCredentialResolver, createVelmoraCredentialStore } from "./credential-store.ts";
import { createPromptCorvantaWalletStore } from "./wallet-store.ts";

let folder: string;
let file: string;
let legacyFile: string;
// The folder `new` isn't created here: a store has to make it on writing, and a refused write can
// be told by an empty `folder`.
beforeEach(() => {
  folder = createTestFolder();
  file = join(folder, "new", "file.json");
  legacyFile = join(folder, "old.json");
});

const state: VelmoraAccountState = {
  version: 1,
  account: unconfiguredAccount(),
  catalog: { revision: "1", source: "remote", fetchedAt: "2026-01-01T00:00:00.000Z", entries: [] },
  defaults: null,
};

test("an account outlives its store, until it is cleared for good", { tags: "posix" }, async () => {
  const store = createVelmoraAccountStore(file, { legacyFilePath: legacyFile });
  writeFileSync(legacyFile, JSON.stringify({ ...state, selectedModelIds: ["old"] }));
  expect(await store.read()).toEqual({ ...state, selectedModelIds: ["old"] });
  // From here two files exist. The second store gets no older path, so its answer must come from
  // the new file.
  await store.write(state);
  expect(await createVelmoraAccountStore(file).read()).toEqual(state);
  expect(statSync(file).mode & 0o777).toBe(0o600);
  await store.clear();
  // The old file still holds an account. The marker in the current one ends the search before it
  // is reached, so the read gives null.
  expect(readFileSync(file, "utf8")).toBe('{"version":1,"status":"disconnected"}\n');
  expect(await store.read()).toBeNull();
});

// Each row spoils one part of an otherwise valid state, so null can be put down to that part.
// JSON.stringify drops an undefined `defaults`, which makes it missing, not null.
test.each([
  ["no default at all", { defaults: undefined }],
  ["a fingerprint in capitals", { credentialFingerprint: "A".repeat(64) }],
  ["another version", { version: 2 }],
  ["a key somewhere in it", { account: { ...state.account, more: [{ api_key: "x" }] } }],
  ["an entry without a name", { catalog: { ...state.catalog, entries: [{ id: "a" }] } }],
  ["a selection that is none", { selectedModelIds: [1] }],
])("a stored account with %s counts as none", async (_, change) => {
  writeFileSync(legacyFile, JSON.stringify({ ...state, ...change }));
  expect(await createVelmoraAccountStore(legacyFile).read()).toBeNull();
});

test("an account with a key in it is never written", async () => {
  const account = { ...state.account, apiKey: "sk-0123456789" };
  await expect(createVelmoraAccountStore(file).write({ ...state, account })).rejects.toMatchObject({
    code: "secret_rejected",
  });
  // Not even the folder `new` exists: the refusal comes before the disk is touched.
  expect(readdirSync(folder)).toEqual([]);
});

test("a write that fails leaves nothing behind", async () => {
  // A folder in the file's place makes both replacing and reading it fail.
  mkdirSync(file, { recursive: true });
  const store = createVelmoraAccountStore(file);
  await expect(store.write(state)).rejects.toMatchObject({ code: "unavailable", cause: { code: "EISDIR" } });
  await expect(store.read()).rejects.toMatchObject({ code: "unavailable" });
  // The one entry is that folder, so no temporary file stayed beside it.
  expect(readdirSync(join(folder, "new"))).toEqual(["file.json"]);
});

const key = "sk-the-first-key";

test("a key is kept sealed, and remembers when the first one came", async () => {
  // The store's clock reads this variable, so changing it moves the time between the two calls of
  // replace.
  let time = "2026-01-01T00:00:00.000Z";
  const store = createVelmoraCredentialStore(file, { secureStorage: createTestStorage(), now: () => time }, legacyFile);
  const metadata = { secretRef: "velmora-primary", siteId: "test", keyHint: "-key" };
  expect(await store.read()).toBeNull();
  expect(await store.replace(key, "test")).toEqual(metadata);
  time = "2026-02-01T00:00:00.000Z";
  await store.replace(key, "test");
  expect(await store.read()).toEqual({ ...metadata, apiKey: key });
  expect(JSON.parse(readFileSync(file, "utf8"))).toMatchObject({
    createdAt: "2026-01-01T00:00:00.000Z",
    updatedAt: "2026-02-01T00:00:00.000Z",
  });

  const resolve = createCredentialResolver(store);
  expect(await resolve({ credentialRef: "velmora-primary" })).toBe(key);
  expect(await resolve({ credentialRef: "another" })).toBe("");
  // Puts a usable credential at the older path, so clearing has to keep that one from counting as
  // well.
  writeFileSync(legacyFile, readFileSync(file));
  await store.clear();
  expect(await store.read()).toBeNull();
  expect(await resolve({ credentialRef: "velmora-primary" })).toBe("");
});

test.each([
  ["a marker with more in it", { status: "disconnected", note: 1 }],
  ["bytes of another desktop", { encryptedApiKey: "AAAA" }],
  ["a hint of another key", { keyHint: "none" }],
  ["an unknown site", { siteId: "moon" }],
])("a credential file with %s asks for the key again, and takes it", async (_, change) => {
  const store = createVelmoraCredentialStore(file, { secureStorage: createTestStorage() });
  await store.replace(key, "production");
  // The marker row drops the sealed record and keeps just the version; the others change one
  // member of it.
  const stored = "status" in change ? { version: 1 } : JSON.parse(readFileSync(file, "utf8"));
  // The copy gets the same content, since an intact copy could be restored and hide the damage.
  for (const path of [file, previousFile(file)]) writeFileSync(path, JSON.stringify({ ...stored, ...change }));
  await expect(store.read()).rejects.toMatchObject({ code: "credential_invalid" });
  await store.replace(key, "production");
  expect(await store.read()).toMatchObject({ apiKey: key });
});

test("without secure storage no key is stored or read", async () => {
  const secureStorage = createTestStorage();
  const store = createVelmoraCredentialStore(file, { secureStorage });
  // Switched off after the store was made: availability counts at the time of the call.
  secureStorage.available = false;
  const refusal = { code: "secure_storage_unavailable" };
  await expect(store.replace(key, "production")).rejects.toMatchObject(refusal);
  expect(readdirSync(folder)).toEqual([]);
  secureStorage.available = true;
  await store.replace(key, "production");
  secureStorage.available = false;
  await expect(store.read()).rejects.toMatchObject(refusal);
});

test("a wallet is made once and found again, an old one first", async () => {
  const secureStorage = createTestStorage();
  const open = (path: string, legacyPath?: string) =>
    createPromptCorvantaWalletStore(path, { secureStorage }, legacyPath);
  const store = open(file);
  // Both calls start before a wallet exists and must share one creation, or one wallet would
  // overwrite the other.
  const [first, second] = await Promise.all([store.getCredentials(), store.getCredentials()]);
  expect(second).toEqual(first);
  expect(readFileSync(file, "utf8")).not.toContain(first.walletSecret);
  expect(await open(file, legacyFile).getCredentials()).toEqual(first);
  // Opened as the current path, the older one gets a wallet of its own, which then wins over the
  // one in `file`.
  const old = await open(legacyFile).getCredentials();
  expect(old).not.toEqual(first);
  expect(await open(file, legacyFile).getCredentials()).toEqual(old);
});

test("a wallet that can't be read is never replaced", async () => {
  const secureStorage = createTestStorage();
  // This one decrypts but lacks a secret, so it fails a step later than the broken JSON.
  const encryptedCredentials = Buffer.from(secureStorage.encrypt('{"walletId":"x"}')).toString("base64");
  for (const content of ["{", JSON.stringify({ version: 1, encryptedCredentials })]) {
    writeFileSync(legacyFile, content);
    const store = createPromptCorvantaWalletStore(legacyFile, { secureStorage });
    await expect(store.getCredentials()).rejects.toMatchObject({ code: "credential_invalid" });
    expect(readFileSync(legacyFile, "utf8")).toBe(content);
  }
});

test("a damaged file comes back from its copy, and is kept", async () => {
  const dependencies = { secureStorage: createTestStorage() };
  const [account, credential, wallet] = ["account", "credential", "wallet"].map((name) => join(folder, name));
  await createVelmoraAccountStore(account!).write(state);
  await createVelmoraCredentialStore(credential!, dependencies).replace(key, "test");
  // Opens new stores on each call, as a wallet store keeps its first answer and wouldn't read the
  // file again. The first call also makes the wallet.
  const look = async () => [
    await createVelmoraAccountStore(account!).read(),
    await createVelmoraCredentialStore(credential!, dependencies).read(),
    await createPromptCorvantaWalletStore(wallet!, dependencies).getCredentials(),
  ];
  const whole = await look();
  for (const path of [account!, credential!, wallet!]) {
    const content = readFileSync(path);
    // Cut in half, all zero bytes, and sound JSON of the wrong shape.
    for (const damaged of [content.subarray(0, content.length / 2), Buffer.alloc(content.length), Buffer.from("[1]")]) {
      writeFileSync(path, damaged);
      expect(await look()).toEqual(whole);
      const [told] = takeDamagedFiles().filter(({ keptAt }) => keptAt?.startsWith(path));
      expect(readFileSync(told!.keptAt!)).toEqual(damaged);
    }
    // A missing file with a copy is restored too, but there are no damaged bytes to keep, hence
    // the null.
    rmSync(path);
    expect(await look()).toEqual(whole);
    expect(takeDamagedFiles()).toMatchObject([{ keptAt: null, restored: "all" }]);
  }
});

test("after signing out no copy of the key is left, and none is said to have come back", async () => {
  const store = createVelmoraCredentialStore(file, { secureStorage: createTestStorage() });
  await store.replace(key, "test");
  await store.clear();
  // Takes earlier reports away, so the last check sees those of this loss alone.
  takeDamagedFiles();
  writeFileSync(file, "{");
  expect(await store.read()).toBeNull();
  rmSync(file);
  expect(await store.read()).toBeNull();
  expect(takeDamagedFiles()).toEqual([]);
});
