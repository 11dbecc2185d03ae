import type { MediaKind } from "../../../../shared/account/media-models.ts";
import type { ReferenceSuggestion } from "../../../../shared/media/revision/records.ts";
import type { CollaborationState, PromptSelection, PromptVariable } from "./collaboration.ts";

export interface AssistantData {
  mode: MediaKind;
  state: Exclude<CollaborationState, "closed">;
  constraints: readonly string[];
  availableConstraints?: readonly string[];
  variables: readonly PromptVariable[];
  message?: string;
  clarification?: { question: string; options: readonly string[] };
  proposal?: {
    changed: readonly string[];
    preserved: readonly string[];
    assumptions: readonly string[];
    prompt: string;
  };
}

export interface AssistantRequest {
  command: string;
  mediaProfile: MediaKind;
  scope: "selection" | "full";
  /** Of a quick action, or "selected-text". */
  actionKey?: string;
  selection?: PromptSelection;
}

export interface AssistantOptions {
  /** Has to be in the page. */
  textarea: HTMLTextAreaElement;
  data: AssistantData;
  onRequest(request: AssistantRequest): void;
  /** With the revised prompt as the user has edited it. */
  onApply(prompt: string): void;
  onUndo(): void;
  onContinue(): void;
  onClarify(answer: string): void;
  onRetry(): void;
  onResolveConflict(): void;
  onDiscardStale(): void;
  /** Repeats the last request on the current prompt. */
  onRebaseStale(): void;
  onOpenThread?(): void;
  onRememberDirection?(): void;
  onReference?(role: ReferenceSuggestion["role"]): void;
  onConstraintsChange?(constraints: string[]): void;
  onFocusChange?(isExpanded: boolean): void;
}

export interface PromptCorvantaAiAssistant {
  updateRequestStatus(message: string): void;
  /** A `proposal` that is present but undefined takes the proposal away. */
  update(next: Partial<AssistantData>): void;
  destroy(): void;
}

export function mountPromptCorvantaAiAssistant(_options: AssistantOptions): PromptCorvantaAiAssistant {
  console.warn("The AI assistant isn't drawn yet.");
  return { updateRequestStatus() {}, update() {}, destroy() {} };
}
