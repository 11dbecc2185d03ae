/*
 * Sets up a page for tests that drive the composer for real, with the conversation, turns and
 * approvals wired around it and a host made of stubs. The wiring runs once per loaded module,
 * while the state, the host and the draft are replaced on each opening, so a test starts with a
 * new session under listeners that are already there.
 */
import type { CorvantaApi } from "../../bridge/bridge-api.ts";
import type { PromptAttachmentSnapshot } from "../../shared/session/queue/submission.ts";
import type { SkillRegistryEntry } from "../../shared/skills/skill-registry.ts";
import { startApprovals } from "../approvals/glue.ts";
import { startConversation } from "../conversation/glue.ts";
import { neighbours } from "../shell/chrome/neighbours.ts";
import { el } from "../shell/elements.ts";
import { bootstrapData, openPage, storedSession } from "../shell/fake-bridge.fixture.ts";
import { joinRender, render } from "../shell/render.ts";
import { createState, state } from "../shell/state.ts";
import { startTurns } from "../shell/turns/glue.ts";
import { setComposerText } from "./editing/composer-text.ts";
import { startComposer } from "./glue.ts";
import "../styles/page.css";

let isStarted = false;

/** The conversation, composer and approval cards on a thread of its own, with a host that answers with `members`. */
export function openComposer(members: Partial<CorvantaApi> = {}): string {
  if (!isStarted) start();
  const session = storedSession(crypto.randomUUID());
  const bootstrap = bootstrapData({ skillRegistry: { skills: [skill("planner")], lastUpdatedAt: "" } });
  // Assigned into the existing object, because other modules hold the same imported `state`. The
  // fresh defaults come before the test's session and bootstrap, which therefore win.
  Object.assign(state, createState(), { session, bootstrap, skillRegistry: bootstrap.skillRegistry });
  const quiet: Partial<CorvantaApi> = {
    // Never settles, so code that awaits it can't go on and overwrite the state set above.
    getBootstrapData: () => new Promise(() => {}),
    getPathForFile: async () => "",
    searchMentions: async () => [],
    readClipboardFileAttachments: async () => [],
  };
  Object.assign(globalThis, { corvantaApi: { ...quiet, ...members } });
  // Comes after the new state, from which the skill chip is drawn. It also focuses the composer,
  // so a test can type at once.
  setComposerText("");
  render();
  return session.id;
}

function start(): void {
  isStarted = true;
  openPage({});
  document.body.className = "";
  el.sidebar.hidden = true;
  el.shell.classList.add("sidebar-collapsed");
  startConversation();
  startTurns();
  startComposer();
  startApprovals();
  joinRender("chrome", () => neighbours.renderApprovalPromptVisibility());
}

/**
 * `changes` is spread last and overrides any default. From "planner" come the name "Skill planner"
 * and the hint "$planner".
 */
export const skill = (id: string, changes: Partial<SkillRegistryEntry> = {}): SkillRegistryEntry => ({
  id,
  name: `Skill ${id}`,
  summary: "Plans the work",
  description: "",
  status: "enabled",
  sourceLabel: "",
  tags: [],
  triggerHints: [],
  outputs: [],
  commandHint: `$${id}`,
  skillMarkdown: null,
  useInConversation: true,
  scope: "system",
  kind: "skill",
  iconKey: "SK",
  sourcePath: null,
  runnable: false,
  removable: false,
  allowImplicitInvocation: false,
  managedBy: "system",
  management: "system",
  lastUsedAt: null,
  usageCount: 0,
  runtimeRequirements: [],
  ...changes,
});

/**
 * The path doubles as the id, so two attachments of one path share it.
 */
export const attachment = (path: string): PromptAttachmentSnapshot => ({
  id: path,
  name: path,
  path,
  kind: "file",
  source: "drop",
  mimeType: null,
  size: 1,
});
