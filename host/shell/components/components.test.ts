/*
 * Runs the component manager against a local release server, from the signed catalog to the
 * installed folder. Each test opens its own releases, offers archives, starts a manager and then
 * looks at two traces: which files the server was asked for and what lies in the component root.
 * Offers must come before the start, because the catalog is signed or parsed at that moment. The
 * last tests cover an engine with a pinned descriptor and the rules for paths.
 */
import { randomBytes } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, utimesSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test, vi } from "vitest";
import { type ArchiveEntries, packArchive, writeSignedCatalog } from "../../../dev/releases/components.ts";
import { digestOf } from "../../../dev/releases/stand-in-releases.ts";
import { openReleases } from "../updates/releases.fixture.ts";
import { parseComponentResourceCatalog } from "./catalog/catalog.ts";
import { requireRelativePath } from "./catalog/relative-paths.ts";
import { type ComponentResourceManagerOptions, DefaultComponentResourceManager } from "./resource-manager.ts";
import { createScreenshotCodegenComponentConfig } from "./runtimes/image-to-ui-runtime.ts";
import { componentHostOptions, initializeComponentResourceManager } from "./start-components.ts";

const target = { platform: "darwin", arch: "x64" };
/**
 * The smallest payload that the tests use; other entries are spread over it or take its place.
 */
const tool = { "payload/runtime/bin/tool": "a program" };
const link = (linkpath: string) => ({ type: "SymbolicLink", linkpath }) as const;

async function openComponents({ pauseMs = 0 } = {}) {
  const releases = await openReleases({ pauseMs });
  const catalog = { schemaVersion: 1, ...target, components: [] as object[] };
  const root = releases.layout.systemComponentsRoot();
  // Serves the archive and lists it in the catalog with its true digest. The members in "more" are
  // spread last, so they can replace the defaults, such as the policy. The bytes are returned so
  // that a test can spoil them afterwards.
  function offer(id: string, entries: ArchiveEntries = tool, more = {}): Buffer {
    const bytes = packArchive(entries);
    releases.server.files.set(id, bytes);
    const archive = { format: "tar.gz", relativeUrl: id, ...digestOf(bytes) };
    catalog.components.push({ id, version: "3", policy: "on-demand", runtimeRoot: "runtime", archive, ...more });
    return bytes;
  }
  // Takes the whole way through the signature, while startWith parses the catalog directly and
  // lets a test set single options.
  function startSigned() {
    writeSignedCatalog(releases.folder, catalog);
    return initializeComponentResourceManager(releases.start())!;
  }
  const startWith = (options: Partial<ComponentResourceManagerOptions>) =>
    new DefaultComponentResourceManager({
      catalog: parseComponentResourceCatalog(catalog, target.platform, target.arch),
      rootDir: root,
      baseUrl: releases.start().endpoint!.directoryUrl,
      ...options,
    });
  // Lists everything below the root, so a forgotten work folder would show up too.
  const written = () => readdirSync(root, { recursive: true });
  return { ...releases, catalog, root, offer, startSigned, startWith, written };
}

test("a signed catalog installs a component once, and one earlier version stays", async () => {
  const { offer, startSigned, server, root, start } = await openComponents();
  offer(
    "managed-python",
    { ...tool, "payload/runtime/bin/python3": link("../bin/tool") },
    { requiredFiles: ["bin/python3"] },
  );
  // Version 3 exists already but has no receipt, so it must be replaced rather than taken as
  // installed. The times make 2 the newer of the two earlier versions, and so the one that stays.
  for (const version of [1, 2, 3]) {
    mkdirSync(join(root, `managed-python/${version}/damaged`), { recursive: true });
    utimesSync(join(root, `managed-python/${version}`), version, version);
  }
  const components = startSigned();
  const phases: string[] = [];
  // Both ask for the same component at once and must share one download.
  const [paths] = await Promise.all([
    componentHostOptions(start(), components).managedPython?.resolveRuntime?.(() => {}),
    components.ensure("managed-python", "on-demand", ({ phase }) => phases.push(phase)),
  ]);
  expect(phases).toEqual(["queued", "downloading", "extracting", "ready"]);
  // Reads through the symbolic link, which shows that links within the payload survive the
  // unpacking.
  expect(readFileSync(paths!.executablePath!, "utf8")).toBe("a program");
  expect(readdirSync(join(root, "managed-python"))).toEqual(["2", "3"]);
  expect(readdirSync(join(root, "managed-python/3"))).toEqual(["component-receipt.json", "payload"]);

  // A new manager has only the disk to go by; the receipt must spare it a second download.
  await startSigned().ensure("managed-python", "on-demand");
  expect(server.asked).toEqual(["managed-python"]);
});

test("a flipped byte promotes nothing", async () => {
  const { offer, startSigned, written } = await openComponents();
  // The digest was taken inside offer, before this change, so the served bytes no longer match the
  // catalog.
  offer("tool")[20]! ^= 1;
  await expect(startSigned().ensure("tool", "on-demand")).rejects.toThrow("published size and SHA-256");
  // The staging root stays, but the work folder inside it is gone and no component folder was
  // made.
  expect(written()).toEqual([".staging"]);
});

test("a catalog with a wrong signature, or in another form, is not used", async () => {
  const { offer, catalog, folder, start, log, root } = await openComponents();
  offer("tool");
  const file = join(writeSignedCatalog(folder, catalog), "catalog.json");
  // Changes the version after the signing, so the file is still valid JSON and only its signature
  // fails.
  writeFileSync(file, readFileSync(file, "utf8").replace('"3"', '"4"'));
  expect(initializeComponentResourceManager(start())).toBeNull();
  expect(log.at(-1)).toContain("signature is invalid");

  // Here the signature fits the bytes, but the indentation is not the canonical form.
  writeSignedCatalog(folder, catalog, (value) => JSON.stringify(value, null, 1));
  expect(initializeComponentResourceManager(start())).toBeNull();
  expect(log.at(-1)).toContain("not canonical");
  expect(existsSync(root)).toBe(false);
});

// The cases with "up" need the links to be followed. Read as text, "a/b/up/../.." ends at
// payload/a. On disk "up" leads back to payload, and the two steps from there end above it. The
// last case does the same with a target that does not exist.
test.for<[ArchiveEntries, string | RegExp]>([
  [{ "payload/../../../../escaped": "x" }, "unsafe path"],
  [{ "payload/%2e%2e/x": "x" }, "unsafe path"],
  [{ "/payload/x": "x" }, "unsafe path"],
  [{ "other/x": "x" }, "unsafe path"],
  [{ "payload/x": { type: "Link", linkpath: "payload/runtime/bin/tool" } }, "hard link"],
  [{ "payload/x": link("/etc") }, "absolute symbolic link"],
  [{ "payload/lib/x": link("../../x") }, "escapes its payload"],
  [{ "payload/a/b/up": link("../.."), "payload/out": link("a/b/up/../..") }, /outside its payload|symbolic link/i],
  [{ "payload/a/b/up": link("../.."), "payload/out": link("a/b/up/../.."), "payload/out/x": "x" }, /symbolic link/i],
  [{ "payload/a/b/c/up": link("../../.."), "payload/out": link("a/b/c/up/../../missing") }, "outside its payload"],
])("an archive with %j promotes nothing", { tags: "posix" }, async ([entries, refusal]) => {
  const { offer, startSigned, written } = await openComponents();
  // The tool stays in the archive, so the refusal is due to the added entries and not to an empty
  // payload.
  offer("tool", { ...tool, ...entries });
  await expect(startSigned().ensure("tool", "on-demand")).rejects.toThrow(refusal);
  expect(written()).toEqual([".staging"]);
});

test("background components come by priority, and a failing one is reported", async () => {
  const { offer, startWith, server } = await openComponents();
  // Requires a file that its archive lacks, so it fails after the download and must not hold up
  // the second one.
  offer("first", tool, { policy: "background", requiredFiles: ["missing"] });
  offer("second", tool, { policy: "background" });
  offer("urgent", tool, { policy: "background", priority: 0 });
  offer("unasked");
  const onError = vi.fn();
  await startWith({ onError }).startBackgroundDownloads();
  // Priority 0 goes first, the two with the default follow in the order of the catalog, and the
  // on-demand one is not fetched.
  expect(server.asked).toEqual(["urgent", "first", "second"]);
  expect(onError.mock.calls).toEqual([["first", new Error("Component resource first lacks a required file: missing")]]);
});

test("an intranet source that is refused costs only a detour", async () => {
  const { offer, startWith, start } = await openComponents();
  offer("tool");
  const { intranetCircuit } = start();
  // An HTTPS address of a private host is refused before any request. The install must still
  // succeed from the base URL, and the one failure is enough to open the circuit.
  await startWith({ intranetBaseUrl: "https://10.1.2.3", intranetCircuit }).ensure("tool", "on-demand");
  expect(intranetCircuit.shouldAttempt()).toBe(false);
});

test("a silent download is given up, disposal ends all, and a later start tries again", async () => {
  const { offer, startWith, written } = await openComponents({ pauseMs: 100 });
  // Random data hardly shrinks, so the packed file stays above a million bytes.
  offer("slow", { "payload/runtime/data": randomBytes(1_200_000).toString("base64") });
  offer("queued");
  // The server pauses for 100 ms, five times as long as this download may stand still.
  await expect(startWith({ downloadTimeoutMs: 20 }).ensure("slow", "on-demand")).rejects.toThrow("timed out");

  const ending = startWith({});
  // Disposes the manager from within its own progress report, while one job is downloading and the
  // other still has to wait. Both must end with the same refusal.
  const running = ending.ensure("slow", "on-demand", ({ phase }) => phase === "downloading" && ending.dispose());
  await expect(ending.ensure("queued", "on-demand")).rejects.toThrow("is disposed");
  await expect(running).rejects.toThrow("is disposed");
  expect(written()).toEqual([".staging"]);

  // Neither the timeout nor the disposal may leave anything behind that stops a new manager.
  await startWith({}).ensure("slow", "on-demand");
});

/** Offers an image-to-UI engine of three files. */
async function openEngine() {
  const components = await openComponents();
  // Each file holds its own name as its content, so its digest can be worked out from the list.
  const names = ["bin/python", "worker.py", "audit"];
  // One file serves all the roles of the audit, which keeps the engine at three files.
  const descriptor = JSON.stringify({
    schemaVersion: 2,
    componentId: "screenshot-codegen",
    ...target,
    python: { relativePath: "bin/python" },
    engine: { workerRelativePath: "worker.py" },
    audit: {
      lockRelativePath: "audit",
      sbomRelativePath: "audit",
      thirdPartyRelativePath: "audit",
      licenseRelativePaths: [],
    },
    files: Object.fromEntries(names.map((name) => [name, digestOf(Buffer.from(name))])),
  });
  const entries = Object.fromEntries(names.map((name) => [`payload/runtime/${name}`, name]));
  // The catalog pins the descriptor and the descriptor pins the files, so a change to any of them
  // can be noticed.
  const runtimeDescriptor = { relativePath: "image-to-ui-runtime.json", ...digestOf(Buffer.from(descriptor)) };
  components.offer(
    "screenshot-codegen",
    { ...entries, "payload/runtime/image-to-ui-runtime.json": descriptor },
    { runtimeDescriptor },
  );
  const { folder, startSigned } = components;
  const setting = { ...target, isPackaged: true, appPath: folder, resourcesPath: folder };
  const startEngine = () => createScreenshotCodegenComponentConfig({ ...setting, componentResources: startSigned() });
  return { ...components, startEngine };
}

// "BIN/PYTHON" is as long as "bin/python", so the size alone would not give the change away.
test.for<[string, (runtime: string) => void]>([
  ["evidence mismatch: bin/python", (runtime) => writeFileSync(join(runtime, "bin/python"), "BIN/PYTHON")],
  ["undeclared file: bin/extra", (runtime) => writeFileSync(join(runtime, "bin/extra"), "")],
  ["undeclared file: shortcut", (runtime) => symlinkSync("bin", join(runtime, "shortcut"))],
])("an engine with an %s is refused and fetched once more", { tags: "posix" }, async ([refusal, damage]) => {
  const { startEngine, server } = await openEngine();
  const engine = startEngine();
  const paths = await engine.installRuntime();
  damage(paths.runtimePath);
  await expect(engine.inspectInstalledRuntime()).rejects.toThrow(refusal);
  // Two callers at once get the same repaired paths. With the first install that makes two
  // requests, not three.
  expect(await Promise.all([engine.installRuntime(), engine.installRuntime()])).toEqual([paths, paths]);
  expect(server.asked).toHaveLength(2);
});

test("an engine whose folder lies behind a link is refused without being fetched again and again", {
  tags: "posix",
}, async () => {
  const { startEngine, server, folder, root } = await openEngine();
  mkdirSync(join(folder, "elsewhere"));
  mkdirSync(dirname(root), { recursive: true });
  // The component root itself becomes the link, so another download could not mend what is
  // refused.
  symlinkSync(join(folder, "elsewhere"), root);
  const engine = startEngine();
  for (let attempt = 0; attempt < 3; attempt++) {
    await expect(engine.installRuntime()).rejects.toMatchObject({ code: "runtime_unavailable" });
  }
  expect(server.asked).toHaveLength(1);
});

test("the catalog's paths stay inside their folder", () => {
  // A colon is allowed after the first slash, where it can't end a scheme. "C:/tool" below is
  // refused because it begins like one.
  for (const path of ["bin/tool", "a%20b/c", "bin/a:b"]) expect(requireRelativePath(path, "path")).toBe(path);
  for (const path of ["", "/bin", "bin//tool", "bin/", "a/%2e%2e/b", "a/%2F", "a/%zz", "x?y", "a\\b", "C:/tool"]) {
    expect(() => requireRelativePath(path, "path"), path).toThrow("Invalid component resource path.");
  }
});
