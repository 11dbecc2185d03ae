/**
 * The elements of the page's markup that the shell writes to, each with its tag. An element's id is its key in
 * kebab-case. What a region draws inside its element stays that region's own.
 */
export const elementTags = {
  windowBar: "header",
  appMenuBar: "div",
  appChromeSidebarToggle: "button",
  shell: "div",

  sidebar: "aside",
  sidebarNewThreadButton: "button",
  sidebarSkillsAppsButton: "button",
  threadSearchButton: "button",
  threadSearchWrap: "div",
  threadSearchInput: "input",
  threadClearSearch: "button",
  workspaceThreadTree: "nav",
  accountMenuButton: "button",
  sidebarUpdateButton: "button",
  sidebarResizer: "hr",

  layout: "div",
  titleLine: "div",
  viewTitle: "h1",
  viewSubtitle: "button",
  topbarMenuButton: "button",
  statusChip: "span",
  workspaceSignal: "span",
  taskAttention: "div",
  topbarTerminalToggle: "button",
  topbarFileTreeToggle: "button",
  topbarSidebarToggle: "button",
  errorNotice: "div",
  viewWorkbench: "section",
  viewRepository: "section",
  viewEditor: "section",
  threadZone: "div",
  conversationBody: "div",
  welcomeSurface: "div",
  messageStream: "div",
  taskTodoDock: "div",
  threadControls: "div",
  terminalPanel: "section",
  commandOutput: "pre",

  composerPlace: "div",
  composerContextPanels: "div",
  submissionQueue: "section",
  permissionApproval: "section",
  approvalModal: "section",
  composerSkillBar: "div",
  composerCard: "div",
  composerMentionPanel: "section",
  composerAttachmentList: "div",
  composer: "div",
  composerAttachButton: "button",
  composerExpert: "div",
  composerAccess: "div",
  composerContextBudget: "div",
  composerModel: "div",
  resumeButton: "button",
  sendButton: "button",
  welcomeProjectPicker: "div",
  composerWorkspace: "div",
  threadStarterGuide: "section",
  threadStarterControls: "div",
  threadStarterExamples: "section",
  threadStarterDestination: "div",

  harnessRail: "aside",
  agentOfficeHost: "div",
  contentReview: "section",
  fileTreePanel: "div",

  secondaryBackdrop: "div",
  settingsSurface: "section",
  skillsSurface: "section",
  capabilityHub: "section",
  automationSurface: "section",
  helpSurface: "section",

  threadHoverDetail: "div",
  projectHoverDetail: "div",

  threadRenameModal: "dialog",
  threadDeleteModal: "dialog",
  projectRemoveModal: "dialog",
  threadWorkspaceModal: "dialog",
  skillManagementDialog: "dialog",
  skillDetailDialog: "dialog",
  skillInstallDialog: "dialog",
  commandPalette: "dialog",
  newUserTour: "section",

  taskAttentionToast: "div",
  taskAttentionLiveRegion: "div",

  accountLoadingOverlay: "div",
  velmoraLoginGate: "div",
} as const satisfies Record<string, keyof HTMLElementTagNameMap>;

/**
 * Taken from the table above, so that an element added there is known to el and to the types at
 * once.
 */
export type ElementKey = keyof typeof elementTags;
/**
 * Turns each tag name into its DOM type: sendButton is declared as "button" and so becomes an
 * HTMLButtonElement, while threadSearchInput becomes an HTMLInputElement. The compiler trusts the
 * table here. A tag that differs from the markup would give a wrong type without an error at run
 * time, which is why the test compares the two.
 */
export type Elements = { readonly [Key in ElementKey]: HTMLElementTagNameMap[(typeof elementTags)[Key]] };

export function elementId(key: string): string {
  // Every capital becomes a hyphen and its small letter: "topbarFileTreeToggle" gives
  // "topbar-file-tree-toggle". Two capitals in a row would give two hyphens, so an abbreviation in
  // a key has to be written like a word. "composer" is the exception, as its element has the id
  // "composer-input".
  return key === "composer" ? "composer-input" : key.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
}

/** Looks an element up whenever it is asked for, so that one that was replaced is found too. */
export const el = Object.defineProperties(
  {},
  Object.fromEntries(Object.keys(elementTags).map((key) => [key, { enumerable: true, get: () => find(key) }])),
) as Elements;

/**
 * Runs at every read of a property of el. Nothing is cached, so code that holds on to the result
 * may hold an element that has since left the page.
 */
function find(key: string): HTMLElement {
  const element = document.getElementById(elementId(key));
  // A missing element fails here with its id, at the read, and not later as a null somewhere else.
  // Enumerating the values of el reads them all, so it throws as soon as one is missing.
  if (!element) throw new Error(`The page has no element ${elementId(key)}`);
  return element;
}
