export interface HtmlStudioSourceRequest {
  sourceHtmlPath: string;
}

export interface HtmlPageVersion {
  path: string;
  /** Belongs to a project's build. Opened as a file it would be blank, since its scripts are looked for elsewhere. */
  needsSite: boolean;
}

export interface HtmlStudioPreview {
  sourceHtmlPath: string;
  html: string;
  /** Of the file's text. */
  digest: string;
  /** Where the folder of the page's site is served, until another page is read. */
  baseAddress: string;
  /** The page's folder in its site, with "/"; empty for the site's own folder. */
  pathInSite: string;
  /** The project into whose build the page belongs. */
  project: HtmlStudioProject | null;
}

/** In place of a preview: the project that has to build the page before there is anything to see. */
export interface UnbuiltHtmlPage {
  unbuilt: HtmlStudioProject;
}

export interface HtmlStudioProject {
  path: string;
  buildCommand: string;
  /** False for what the build can only remove, such as an edited copy. */
  canRebuild: boolean;
}

export interface HtmlStudioSavedEdit {
  status: "saved";
  sourceHtmlPath: string;
  /** The sibling that was written. */
  editableHtmlPath: string;
  digest: string;
  /** Where an earlier edited copy went that this one doesn't continue. */
  earlierHtmlPath?: string;
  /** Somebody has changed the original since the editor began or last saved. */
  isOriginalChanged?: boolean;
}

export interface HtmlStudioSessionPaths {
  sessionPath: string;
  sourceCopyPath: string;
  editableHtmlPath: string;
}

export interface HtmlStudioPreparation extends HtmlStudioSessionPaths {
  status: "prepared" | "opened";
  sourceHtmlPath: string;
  opened: boolean;
  opener: "none" | "path" | "address";
  openError: string | null;
}
