export type MainView = "workbench" | "repository" | "editor";
export type SecondarySurface = "none" | "settings" | "skills" | "automation" | "help";
export type SettingsSection =
  | "getting-started"
  | "models"
  | "runtime"
  | "appearance"
  | "command-permissions"
  | "update"
  | "logs"
  | "websearch"
  | "developer";
export type HelpTab = "solve" | "commands" | "diagnostics";
export type AppMenu = "file" | "edit" | "view" | "window" | "help";

/** Views, surfaces, menus and dialogs: each is open as long as its flag says so. */
export const chromeState = () => ({
  activeView: "workbench" as MainView,
  activeSecondarySurface: "none" as SecondarySurface,
  sidebarCollapsed: false,
  /** The right rail. */
  harnessCollapsed: true,
  rightRailMode: "agent-office" as "agent-office" | "file-tree",
  terminalVisible: false,
  railSectionExpanded: { execution: false, output: false, details: true },
  helpTab: "solve" as HelpTab,
  /** Null stands for the first topic. */
  helpTopicId: null as string | null,
  settingsSection: "models" as SettingsSection,
  settingsSaveStatus: "",
  /** While a log's switch is being saved. */
  taskLogRecordingPending: false,
  evaluationLogRecordingPending: false,
  selectedPluginId: null as string | null,
  selectedSkillId: null as string | null,
  skillDetailOpen: false,
  skillManagementOpen: false,

  accountMenuOpen: false,
  topbarMenuOpen: false,
  appChromeMenu: { open: false, kind: null as AppMenu | null, x: 0, y: 0 },
  threadContextMenu: { open: false, sessionId: null as string | null, x: 0, y: 0 },
  projectContextMenu: { open: false, path: "", name: "", x: 0, y: 0 },
  fileTreeContextMenu: { open: false, path: "", kind: "file" as "file" | "directory", x: 0, y: 0 },

  threadRenameTargetId: null as string | null,
  threadDeleteTargetId: null as string | null,
  projectRemoveTargetPath: null as string | null,
  threadWorkspaceModalOpen: false,
  commandPaletteOpen: false,
  commandPaletteQuery: "",
  commandPaletteSelection: 0,
});
