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

/** Views, surfaces and dialogs: each is open as long as its flag says so. */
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

  threadRenameTargetId: null as string | null,
  threadDeleteTargetId: null as string | null,
  projectRemoveTargetPath: null as string | null,
  threadWorkspaceModalOpen: false,
  commandPaletteOpen: false,
  commandPaletteQuery: "",
  commandPaletteSelection: 0,
});
