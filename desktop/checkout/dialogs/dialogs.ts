/*
 * Asks the user for paths or for a button in a frame above the current page, and answers the
 * requests which that frame makes. Each call becomes a question that `put` stores in the shared
 * `open` map under a random word and shows at an address with that word. `respond` finds the
 * question by the word, serves the page, lists folders, checks names to save under, and settles
 * the promise that `put` waits for. Whichever way a dialog ends, `put` then forgets the word and
 * removes the frame. The caller has to pass the frame's requests to `respond`, or no dialog gets
 * its content or an answer.
 */
import { randomUUID } from "node:crypto";
import { type Dirent, existsSync } from "node:fs";
import { readdir, readFile, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, dirname, extname, join, resolve } from "node:path";
import type { Page } from "playwright-core";
import { isNameEverywhere, storableName } from "../../../shared/paths.ts";
import type { FileFilter } from "../../../shared/system/dialogs.ts";
import type { Dialogs } from "../../desktop-runtime.ts";
import { schemeOrigin } from "../pages/addresses.ts";

/**
 * Goes to the dialog's page as JSON, and is read here again when the page lists a folder or checks
 * a name. With `select` set to "folder", files are left out of the list.
 */
interface FolderQuestion {
  kind: "open" | "save";
  title: string;
  buttonLabel?: string;
  select: "files" | "folder";
  several: boolean;
  filters: readonly FileFilter[];
  startFolder: string;
  fileName: string;
  neverReplaces?: boolean;
}

/**
 * `defaultButton` and `cancelButton` are positions in `buttons`, and so is the answer.
 */
interface ButtonQuestion {
  kind: "ask";
  title: string;
  message: string;
  detail: string;
  buttons: readonly string[];
  defaultButton: number;
  cancelButton: number;
}

type Question = FolderQuestion | ButtonQuestion;

const fontFile = "@fontsource-variable/inter/files/inter-latin-wght-normal.woff2";
/**
 * What a failed listing is called on its way to the page. A typed path that names a file gives
 * ENOTDIR; codes that aren't here become "unreadable".
 */
const failures: Record<string, string> = { ENOENT: "missing", ENOTDIR: "file" };

const origin = schemeOrigin("dialogs");

/**
 * The dialogs of a checkout: a page of the runtime's own, in a frame above the application's page. Its address holds
 * a random word, so that no other page can read folders or give an answer.
 */
export function createDialogs(currentPage: () => Page | undefined) {
  const open = new Map<string, { question: Question; answer(value: unknown): void }>();
  /** Where the user last chose something: a dialog starts there unless its caller names a place. */
  let lastFolder = homedir();

  // Resolves to `cancelled` when there is no page, when the page goes, when `signal` fires, or
  // when the answer is null. It doesn't reject for a page that fails.
  async function put<Answer>(question: Question, cancelled: Answer, signal?: AbortSignal): Promise<Answer> {
    const page = currentPage();
    if (!page) return cancelled;
    const word = randomUUID();
    const address = `${origin}/${word}/`;
    // Stored before the frame is shown, since its first request would otherwise find no question
    // and get a 404.
    const answered = new Promise<unknown>((resolve) => open.set(word, { question, answer: resolve }));
    // A warning in a long question's last line must not be scrolled out of sight.
    const isLong =
      question.kind === "ask" &&
      (question.detail.length > 140 || question.message.length + question.detail.length > 200);
    // A detail of 150 characters gets 340px. A message of 90 with a detail of 100 stays at 240px,
    // as neither limit is passed.
    const size = question.kind === "ask" ? `width:480px;height:${isLong ? 340 : 240}px` : "width:680px;height:460px";
    // A page that closes or reloads takes the dialog along, and nobody will answer it.
    const gone = page.evaluate(showFrame, { address, size, title: question.title }).catch(() => undefined);
    // Without a signal this stays pending, and the race is left to the other two.
    const takenBack = new Promise((resolve) => signal?.addEventListener("abort", () => resolve(undefined)));
    try {
      // Only null and undefined count as cancelled, so the answer 0, the first button, is kept.
      return ((await Promise.race([answered, gone, takenBack])) as Answer | null | undefined) ?? cancelled;
    } finally {
      // From here on the frame's address leads nowhere, even if its removal fails because the page
      // has gone.
      open.delete(word);
      await page.evaluate(removeFrame, address).catch(() => undefined);
    }
  }

  async function choose(question: FolderQuestion): Promise<string[]> {
    const paths = await put<string[]>(question, []);
    // A cancelled dialog leaves the folder as it was. Choosing the folder /work/plans makes the
    // next dialog start in /work, where that folder is listed.
    if (paths[0]) lastFolder = dirname(paths[0]);
    return paths;
  }

  // The folder may have been deleted or unplugged since the last choice.
  const usualFolder = async (): Promise<string> => ((await isFolder(lastFolder)) ? lastFolder : homedir());

  const dialogs: Dialogs = {
    open: async (options) =>
      choose({
        kind: "open",
        title: options.title,
        buttonLabel: options.buttonLabel,
        select: options.select,
        several: options.several ?? false,
        filters: options.filters ?? [],
        startFolder: options.startFolder ?? (await usualFolder()),
        fileName: "",
      }),
    async save(options) {
      // A bare "plan.md" lands in the usual folder, while an absolute path ignores it. With no
      // `startPath` the result is the folder itself, which is why `hasName` decides below how it
      // is split.
      const startPath = resolve(await usualFolder(), options.startPath ?? "");
      const hasName = options.startPath !== undefined;
      // For "/work/plan.md" the cut leaves "/plan.md", and the separator goes. For "/plan.md" the
      // folder is "/" and there is none left to remove.
      const name = hasName ? startPath.slice(dirname(startPath).length).replace(/^[\\/]/, "") : "";
      const [path] = await choose({
        kind: "save",
        title: options.title,
        buttonLabel: options.buttonLabel,
        select: "files",
        several: false,
        filters: options.filters ?? [],
        startFolder: hasName ? dirname(startPath) : startPath,
        // Many a title is no name there, and would be refused as soon as it is accepted.
        fileName: process.platform === "win32" ? storableName(name) : name,
        neverReplaces: options.neverReplaces,
      });
      return path;
    },
    ask(options) {
      // The last of three buttons is 2. The same number is returned when nobody could answer, so
      // callers must be able to treat it as a refusal.
      const cancelButton = options.cancelButton ?? options.buttons.length - 1;
      return put<number>(
        {
          kind: "ask",
          title: options.title,
          message: options.message,
          detail: options.detail ?? "",
          buttons: options.buttons,
          defaultButton: options.defaultButton ?? 0,
          cancelButton,
        },
        cancelButton,
        options.signal,
      );
    },
  };

  // The host name selects the dialog and the path the action. A path that names no action gets the
  // dialog's page.
  async function respond(request: Request): Promise<Response> {
    const address = new URL(request.url);
    const action = address.pathname.slice(1);
    const dialog = open.get(address.hostname);
    if (!dialog) return new Response("", { status: 404 });
    if (action === "folder") {
      return Response.json(await listFolder(address.searchParams.get("path") ?? "", dialog.question as FolderQuestion));
    }
    if (action === "target") {
      const { folder, name } = Object.fromEntries(address.searchParams) as { folder: string; name: string };
      return Response.json(await saveTarget(folder, name, dialog.question as FolderQuestion));
    }
    if (action === "answer") {
      dialog.answer(await request.json());
      return new Response("");
    }
    if (action === "font") return new Response(await readFile(new URL(import.meta.resolve(fontFile))));
    const page = await readFile(join(import.meta.dirname, "dialog.html"), "utf8");
    // A title that holds a closing script tag would otherwise end the script around it. In a JSON
    // string the escape reads back as the same character.
    const question = JSON.stringify(dialog.question).replaceAll("<", "\\u003c");
    // A function as replacement, because in a plain string "$&" or "$'" from a title or file name
    // would be expanded.
    return new Response(
      page.replace('"QUESTION"', () => question),
      { headers: { "content-type": "text/html; charset=utf-8" } },
    );
  }

  return { dialogs, respond };
}

/** Windows has no folder above its drives. This one, which is nobody's there, lists them. */
const drives = process.platform === "win32" ? "/" : undefined;

/** The path that was typed or pasted, from the folder that it was typed in. */
const typedPath = (text: string, folder = homedir()): string => {
  // Paths are often pasted with quotes around them, so one pair is removed.
  const path = text.trim().replace(/^"(.*)"$/, "$1");
  // Both "~" and "~/notes" start at home, since `slice(2)` of the bare sign is empty. A name such
  // as "~draft" is an ordinary one in `folder`.
  return /^~(?:[\\/]|$)/.test(path) ? resolve(homedir(), path.slice(2)) : resolve(folder, path);
};

/** Where a name leads to, with the ending that its kind of file needs. */
async function saveTarget(folder: string, name: string, question: FolderQuestion) {
  // The result is one of three: a folder to go into instead, a failure to show, or a path with
  // whether something would be replaced.
  const { filters, fileName, neverReplaces } = question;
  const typed = typedPath(name, folder);
  if (await isFolder(typed)) return { folder: typed };
  const endings = filters.flatMap(({ extensions }) => extensions);
  const [usual] = endings;
  // With the endings png and jpg, "a.jpg" stays and "a.gif" becomes "a.gif.png". Without filters,
  // "a" takes the ending of the suggested `fileName`, while "v1.2" counts as having one. An ending
  // "*" accepts each name, so it is not appended itself.
  const hasEnding = usual ? isWanted(typed, new Set(endings)) : extname(typed) !== "";
  const path = hasEnding ? typed : typed + (usual ? `.${usual}` : extname(fileName));
  // Asked again, as the added ending can turn a free name into that of an existing folder.
  if (await isFolder(path)) return { folder: path };
  if (!(await isFolder(dirname(path)))) return { failure: "missing" };
  if (process.platform === "win32" && !isNameEverywhere(basename(path))) return { failure: "badName" };
  // With `neverReplaces` an existing file is not reported, so the page has nothing to ask about.
  return { path, exists: !neverReplaces && existsSync(path), name: basename(path) };
}

/**
 * `stat` follows links, so a link to a folder is one. What can't be read counts as no folder.
 */
const isFolder = (path: string): Promise<boolean> =>
  stat(path).then(
    (entry) => entry.isDirectory(),
    () => false,
  );

async function listFolder(path: string, question: FolderQuestion) {
  // Away from Windows `drives` is undefined, which no path equals, and "/" is listed like other
  // folders.
  if (path === drives) {
    const letters = [..."ABCDEFGHIJKLMNOPQRSTUVWXYZ"].map((letter) => `${letter}:\\`);
    const entries = letters
      .filter((root) => existsSync(root))
      .map((root) => ({ name: root, path: root, isFolder: true }));
    return { folder: drives, parent: drives, isAbove: true, entries };
  }
  // An empty path resolves to the home folder.
  const folder = typedPath(path);
  const wanted = new Set(question.filters.flatMap((filter) => filter.extensions.map((end) => end.toLowerCase())));
  try {
    const visible = (await readdir(folder, { withFileTypes: true })).filter(({ name }) => !name.startsWith("."));
    const entries = (await Promise.all(visible.map((entry) => describe(folder, entry)))).filter(
      ({ name, isFolder }) => isFolder || (question.select === "files" && isWanted(name, wanted)),
    );
    // Folders come first, then names in Chinese collation order.
    entries.sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || a.name.localeCompare(b.name, "zh-CN"));
    // A root is its own parent. On Windows the way up from there leads to the list of drives.
    const parent = dirname(folder);
    const isWide = parent === folder || folder === homedir();
    return { folder, parent: parent === folder ? (drives ?? parent) : parent, isWide, entries };
  } catch (error) {
    return { folder, failure: failures[(error as NodeJS.ErrnoException).code ?? ""] ?? "unreadable" };
  }
}

async function describe(folder: string, entry: Dirent) {
  const path = join(folder, entry.name);
  // A link counts as what it leads to; one that leads nowhere is listed as a file.
  const target = entry.isSymbolicLink() ? await stat(path).catch(() => entry) : entry;
  return { name: entry.name, path, isFolder: target.isDirectory() };
}

function isWanted(name: string, extensions: Set<string>): boolean {
  // Only the last ending counts: "a.tar.gz" is "gz". No filters, or "*", let each file through.
  return extensions.size === 0 || extensions.has("*") || extensions.has(extname(name).slice(1).toLowerCase());
}

/** Settles when the dialog is taken away. */
function showFrame({ address, size, title }: { address: string; size: string; title: string }): Promise<void> {
  // Runs inside the page, where nothing of this module exists: whatever it needs must come as an
  // argument.
  const dialog = document.createElement("dialog");
  dialog.className = "desktop-dialog";
  dialog.style.cssText = `${size};max-width:92vw;max-height:90vh;padding:0;border:0;border-radius:14px;overflow:hidden;background:transparent;box-shadow:0 24px 64px rgb(0 0 0/.35)`;
  const frame = document.createElement("iframe");
  dialog.ariaLabel = title;
  frame.title = title;
  const theme = getComputedStyle(document.documentElement).colorScheme.includes("dark") ? "dark" : "light";
  // A theme set on the page's root element wins over the computed colour scheme. After the "#"
  // these values stay in the browser and don't become part of the request.
  frame.src = `${address}#theme=${document.documentElement.dataset.theme ?? theme}&lang=${document.documentElement.lang}`;
  frame.style.cssText = "border:0;width:100%;height:100%;display:block";
  // Empty, the frame would flash white.
  dialog.style.visibility = "hidden";
  // Whoever types at once means the dialog. Keys are lost while the focus moves there, so it waits for a pause.
  let typed = "";
  let isLoaded = false;
  let pause: ReturnType<typeof setTimeout> | undefined;
  // Before the frame has loaded, keys only gather in `typed`. Later each goes over at once and
  // restarts the wait: keys at 0 and 200 ms move the focus at 450 ms. With nothing typed it moves
  // without delay.
  function passOn(): void {
    if (!isLoaded) return;
    if (typed) frame.contentWindow?.postMessage(typed, new URL(address).origin);
    clearTimeout(pause);
    pause = setTimeout(() => frame.focus(), typed ? 250 : 0);
    typed = "";
  }
  function take(event: KeyboardEvent): void {
    // Named keys such as "Enter" or "Tab" are longer than one character and, like shortcuts, are
    // left alone.
    if (event.key.length > 1 || event.ctrlKey || event.metaKey || event.altKey) return;
    event.preventDefault();
    typed += event.key;
    passOn();
  }
  // Capturing, so that it comes before handlers further down the page. The removal needs the same
  // flag to find it.
  addEventListener("keydown", take, true);
  dialog.addEventListener("close", () => removeEventListener("keydown", take, true));
  frame.addEventListener("load", () => {
    dialog.style.visibility = "";
    isLoaded = true;
    passOn();
  });
  dialog.append(frame);
  // Escape is answered by the dialog's own page.
  dialog.addEventListener("cancel", (event) => event.preventDefault());
  // `showModal` throws for an element that isn't in the document.
  document.documentElement.append(dialog);
  dialog.showModal();
  return new Promise((resolve) => dialog.addEventListener("close", () => resolve()));
}

function removeFrame(address: string): void {
  // The frame's `src` goes on after the address with theme and language, hence the match on its
  // beginning. If the dialog has already gone, nothing happens.
  const dialog = document.querySelector(`dialog.desktop-dialog:has([src^="${address}"])`) as HTMLDialogElement | null;
  dialog?.close();
  dialog?.remove();
}
