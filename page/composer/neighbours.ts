/**
 * What the composer calls in subjects that import it. Each sets its members from its `glue.ts`. The defaults let the
 * composer be mounted alone.
 */

import type { ModelPreference } from "../../shared/account/model-preference.ts";
import type { ImageAspectRatio } from "../../shared/media/image-sizes.ts";
import type { RevisionTargetSelector } from "../../shared/session/queue/submission.ts";
import type { Session } from "../../shared/session/session.ts";
import { openSecondarySurface } from "../shell/chrome/navigation.ts";
import { render } from "../shell/render.ts";
import { state } from "../shell/state.ts";
import type { ComposedPrompt } from "../shell/turns/send/compose-prompt.ts";
import type { CapabilityTab, MenuExpert } from "./add-menu/capability-list.ts";
import type { ThreadStarterSelection } from "./starter/preset-state.ts";

export interface PosterDraft {
  prompt: string;
  aspectRatio: ImageAspectRatio;
  /** References that lie on the disk. */
  pictures: readonly { path: string; name: string }[];
}

export interface ComposerNeighbours {
  /** The thread starter: true when it took the draft for a poster, so that no prompt is sent. */
  submitThreadStarterPoster(): boolean;
  threadStarterIsVisible(): boolean;
  syncDraft(busy: boolean): void;
  /** What is chosen in the guide; a draft that comes back brings it along. */
  snapshotSelection(): ThreadStarterSelection;
  restoreSelection(selection: ThreadStarterSelection): void;

  /** The image creator: resolves to false when it refuses the prompt, which it tells the user itself. */
  openPromptCorvantaDraftPrompt(draft: PosterDraft): Promise<boolean>;
  /** The generated result that a prompt wants revised, if it is such a prompt. */
  revisionTarget(prompt: string, session: Session): RevisionTargetSelector | undefined;

  /** The capability hub. */
  experts(): MenuExpert[];
  useCapabilityHubExpert?(expertId: string, prompt?: string): void;
  openComposerCapabilityCatalog(tab: CapabilityTab): void;
  /** For a skill that needs an outside service: resolves to false when the draft has to wait for it. */
  skillPreflight?(skillId: string): Promise<boolean> | undefined;

  /** The video workbench: the prompt to send, or null when the workbench opens for the draft instead. */
  routeVideoPrompt(composed: ComposedPrompt, sessionId: string, draft: string): ComposedPrompt | null;

  /** The model menu. */
  currentAccountModelPreference(): ModelPreference | null;
}

export const neighbours: ComposerNeighbours = {
  submitThreadStarterPoster: () => false,
  threadStarterIsVisible: () => false,
  syncDraft() {},
  snapshotSelection: () => ({ sessionId: null, selectedId: null }),
  restoreSelection() {},
  openPromptCorvantaDraftPrompt: async () => false,
  revisionTarget: () => undefined,
  routeVideoPrompt: (composed) => composed,
  experts: () => [],
  openComposerCapabilityCatalog() {
    openSecondarySurface("skills");
    render();
  },
  currentAccountModelPreference: () => state.session?.modelPreference ?? state.account?.defaults ?? null,
};

export function joinComposer(members: Partial<ComposerNeighbours>): void {
  Object.assign(neighbours, members);
}
