import type { PluginEntry } from "../../../shared/session/workbench-records.ts";
import type { ExpertCatalogEntry } from "../../../shared/skills/expert-catalog.ts";
import type { SkillSourceKind } from "../../../shared/skills/skill-install.ts";
import type { SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import type { CapabilityConnectors } from "../connectors/connectors-tab.ts";
import type { ScopeFilter } from "../skills/skill-filter.ts";
import { loadFavoriteExperts } from "./favorite-experts.ts";

export const hubTabs = ["experts", "skills", "connectors"] as const;
export type HubTab = (typeof hubTabs)[number];
export type HubAction = "manage" | "open" | "use" | "toggle" | "implicit" | "update" | "remove";

export interface HubCatalog {
  plugins: readonly PluginEntry[];
  skills: readonly SkillRegistryEntry[];
  experts: readonly ExpertCatalogEntry[];
  language: string;
}

/** A callback may return a promise; the hub awaits it and takes a rejection for a failure. */
export interface HubCallbacks {
  mountConnectors(root: HTMLElement): Omit<CapabilityConnectors, "refresh">;
  /** Without it no expert can be summoned. */
  onSelectExpert?(expertId: string, prompt: string): unknown;
  /** True for an app that has no panel yet. */
  onOpenPlugin(pluginId: string): unknown;
  onUseSkill(skillId: string): unknown;
  onToggleSkill(skillId: string): unknown;
  onToggleSkillImplicit(skillId: string): unknown;
  onUpdateSkill(skillId: string, kind: SkillSourceKind): unknown;
  onRemoveSkill(skillId: string): unknown;
  onManageSkills?(): unknown;
  onClose(): void;
  /** Returns true if the click inside a skill's document was handled. */
  onMarkdownInteraction(target: Element): boolean;
}

/** Only the favorites are stored: a reload starts from here. */
export const createHubView = () => ({
  tab: "experts" as HubTab,
  searchByTab: { experts: "", skills: "" },
  skillKind: "all" as "all" | "app" | "skill",
  scope: "all" as ScopeFilter,
  expertCategory: "all",
  expertScene: null as number | null,
  favoritesOnly: false,
  favoriteExpertIds: loadFavoriteExperts(),
  detailSkillId: null as string | null,
  dialogExpertId: null as string | null,
  busyAction: null as HubAction | null,
  actionFailed: false,
  composingSearch: false,
});

export type HubView = ReturnType<typeof createHubView>;

/** What the hub's views draw from and act on. */
export interface Hub {
  readonly view: HubView;
  readonly catalog: HubCatalog;
  readonly callbacks: HubCallbacks;
  change(changes: Partial<HubView>): void;
  setTab(tab: HubTab): void;
  openDetail(skillId: string): void;
  closeDetail(): void;
  /** One action runs at a time. */
  run(action: HubAction, work: () => unknown): void;
}

export function matchesSearch(search: string, texts: readonly string[]): boolean {
  return texts.join(" ").toLocaleLowerCase().includes(search.trim().toLocaleLowerCase());
}
