// The only applications that an artifact can be opened with: a fixed list, at fixed places.
import { posix, win32 } from "node:path";
import type { ArtifactApplication } from "../../../shared/window/artifact-files.ts";
import { programsOnPath } from "../../core/programs/find-program.ts";
import { extensions, IMAGE_EXTENSIONS, TEXT_EXTENSIONS } from "../file-types.ts";
import { type InspectedTarget, isLocalAbsolutePath } from "./inspect-target.ts";

/**
 * On macOS the launcher passes `executable` to `open -a`, elsewhere it spawns it directly, so the
 * value has a meaning only together with its platform.
 */
export interface DetectedApp extends ArtifactApplication {
  /** The application's name on macOS, elsewhere the path of its program. */
  executable: string;
}

/**
 * `createLaunchers` takes the same object, so finding and starting programs rest on one view of
 * the machine. The user's applications folder is read on macOS alone.
 */
export interface AppLocations {
  platform: NodeJS.Platform;
  exists(path: string): boolean;
  env: NodeJS.ProcessEnv;
  userApplicationsFolder: string;
}

/**
 * An absent location field means that the application isn't looked for on that system. Notepad has
 * none at all, since `windowsCandidates` adds its path itself.
 */
interface KnownApp {
  label: string;
  macName?: string;
  /** Relative to the folders in which Windows installs programs. */
  windowsPaths?: string[];
  /** What the program is called on Linux' search path. */
  linuxNames?: string[];
  isApplicable(target: InspectedTarget): boolean;
}

/**
 * Builds a test from lists of extensions. A folder never passes, even one called "backup.zip".
 */
const files =
  (...lists: ReadonlySet<string>[]) =>
  ({ isDirectory, extension }: InspectedTarget) =>
    !isDirectory && lists.some((list) => list.has(extension));

const documents = extensions("doc docx rtf odt");
const sheets = extensions("xls xlsx csv ods");
const slides = extensions("ppt pptx odp");
const pdf = extensions("pdf");
/**
 * A file without an extension, such as "Makefile", counts as text. Folders have to be ruled out
 * first, since their extension is mostly empty too.
 */
const isText = (target: InspectedTarget) =>
  !target.isDirectory && (target.extension === "" || TEXT_EXTENSIONS.has(target.extension));
const isTextOrFolder = (target: InspectedTarget) => target.isDirectory || isText(target);
const isWebContent = files(extensions("html htm"), pdf, IMAGE_EXTENSIONS);
const isArchive = files(extensions("zip 7z rar tar gz tgz bz2 xz"));
const office = (program: string) => [`Microsoft Office\\root\\Office16\\${program}`];

/** In the order of detection on Windows. */
export const KNOWN_APPS: Readonly<Record<string, KnownApp>> = {
  notepad: { label: "Notepad", isApplicable: isText },
  vscode: {
    label: "Visual Studio Code",
    macName: "Visual Studio Code",
    windowsPaths: ["Programs\\Microsoft VS Code\\Code.exe", "Microsoft VS Code\\Code.exe"],
    linuxNames: ["code", "codium"],
    isApplicable: isTextOrFolder,
  },
  cursor: {
    label: "Cursor",
    macName: "Cursor",
    windowsPaths: ["Programs\\cursor\\Cursor.exe"],
    linuxNames: ["cursor"],
    isApplicable: isTextOrFolder,
  },
  texteditor: {
    label: "Text Editor",
    linuxNames: ["gnome-text-editor", "gedit", "kate", "kwrite", "xed", "mousepad", "pluma"],
    isApplicable: isText,
  },
  typora: {
    label: "Typora",
    macName: "Typora",
    windowsPaths: ["Typora\\Typora.exe"],
    isApplicable: files(extensions("md markdown txt")),
  },
  word: { label: "Word", windowsPaths: office("WINWORD.EXE"), isApplicable: files(documents) },
  excel: { label: "Excel", windowsPaths: office("EXCEL.EXE"), isApplicable: files(sheets) },
  powerpoint: { label: "PowerPoint", windowsPaths: office("POWERPNT.EXE"), isApplicable: files(slides) },
  wps: {
    label: "WPS Office",
    windowsPaths: ["Kingsoft\\WPS Office\\ksolaunch.exe"],
    isApplicable: files(documents, sheets, slides, pdf),
  },
  libreoffice: {
    label: "LibreOffice",
    macName: "LibreOffice",
    windowsPaths: ["LibreOffice\\program\\soffice.exe"],
    isApplicable: files(documents, sheets, slides),
  },
  edge: {
    label: "Microsoft Edge",
    macName: "Microsoft Edge",
    windowsPaths: ["Microsoft\\Edge\\Application\\msedge.exe"],
    isApplicable: isWebContent,
  },
  chrome: {
    label: "Google Chrome",
    macName: "Google Chrome",
    windowsPaths: ["Google\\Chrome\\Application\\chrome.exe"],
    isApplicable: isWebContent,
  },
  vlc: {
    label: "VLC",
    macName: "VLC",
    windowsPaths: ["VideoLAN\\VLC\\vlc.exe"],
    isApplicable: files(extensions("mp4 m4v mov mkv webm avi mp3 m4a wav flac ogg aac")),
  },
  acrobat: {
    label: "Adobe Acrobat",
    macName: "Adobe Acrobat",
    windowsPaths: ["Adobe\\Acrobat DC\\Acrobat\\Acrobat.exe"],
    isApplicable: files(pdf),
  },
  sevenzip: { label: "7-Zip", windowsPaths: ["7-Zip\\7zFM.exe"], isApplicable: isArchive },
  winrar: { label: "WinRAR", windowsPaths: ["WinRAR\\WinRAR.exe"], isApplicable: isArchive },
};

/**
 * Sets both which applications are looked for on macOS and their order. Each id here needs a
 * `macName`, which `candidatesOf` takes for granted; an application that has one but isn't listed
 * here is never found.
 */
const macOrder = ["vscode", "cursor", "typora", "libreoffice", "acrobat", "edge", "chrome", "vlc"];

/**
 * `location` is tested for existence and `executable` is what gets launched. They differ on macOS:
 * "/Applications/Cursor.app" against "Cursor".
 */
interface Candidate {
  id: string;
  location: string;
  executable: string;
}

/** The first location that exists for an application wins. */
export function detectInstalledArtifactFileApps(locations: AppLocations): DetectedApp[] {
  // A map keeps the order of insertion, so the result follows the order of the candidates. Once an
  // id is found, its later locations aren't even tested.
  const found = new Map<string, DetectedApp>();
  for (const { id, location, executable } of candidatesOf(locations)) {
    if (!found.has(id) && locations.exists(location)) found.set(id, { id, label: KNOWN_APPS[id]!.label, executable });
  }
  return [...found.values()];
}

/**
 * Checks the executable again besides the kind of file. On macOS it must be the very name in the
 * table; elsewhere it must be a local absolute path, so a program found through a relative entry
 * of the search path, or on a network share, is dropped.
 */
export function availableApps(detected: DetectedApp[], target: InspectedTarget, platform: NodeJS.Platform) {
  return detected.filter(({ id, executable }) => {
    const known = KNOWN_APPS[id];
    if (!known?.isApplicable(target)) return false;
    return platform === "darwin" ? executable === known.macName : isLocalAbsolutePath(executable, platform);
  });
}

function candidatesOf({ platform, env, exists, userApplicationsFolder }: AppLocations): Candidate[] {
  if (platform === "win32") return windowsCandidates(env);
  if (platform !== "darwin") {
    // Names are tried in the order of the table, each along the search path, so "code" wins over
    // "codium" when both exist.
    const onPath = (name: string) => programsOnPath(name, { env, exists });
    return Object.entries(KNOWN_APPS).flatMap(([id, { linuxNames = [] }]) =>
      linuxNames.flatMap(onPath).map((location) => ({ id, location, executable: location })),
    );
  }
  // The folder is the outer loop: all applications are looked up in "/Applications" before the
  // user's own folder, and the shared copy wins. One that exists only in the user's folder
  // therefore comes after all those found in the first.
  return ["/Applications", userApplicationsFolder].flatMap((root) =>
    macOrder.map((id) => {
      const executable = KNOWN_APPS[id]!.macName!;
      return { id, location: posix.join(root, `${executable}.app`), executable };
    }),
  );
}

function windowsCandidates(env: NodeJS.ProcessEnv): Candidate[] {
  // A variable that is unset or empty yields an empty array, which `flatMap` removes; joining it
  // would give a relative path.
  const roots = [env.LOCALAPPDATA, env.ProgramFiles, env["ProgramFiles(x86)"]].flatMap((root) => root || []);
  const at = (id: string, root: string, path: string): Candidate => {
    const location = win32.join(root, path);
    return { id, location, executable: location };
  };
  // Each path is tried under all roots before the next path. With three roots, the two paths of
  // Visual Studio Code make six candidates, the one under LOCALAPPDATA with "Programs" first.
  const installed = Object.entries(KNOWN_APPS).flatMap(([id, { windowsPaths = [] }]) =>
    windowsPaths.flatMap((path) => roots.map((root) => at(id, root, path))),
  );
  // Notepad leads the list, but without SystemRoot it isn't offered.
  return env.SystemRoot ? [at("notepad", env.SystemRoot, "System32\\notepad.exe"), ...installed] : installed;
}
