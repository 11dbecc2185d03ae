/*
 * Connects two groups of requests to the door: memory requests go to the host or to functions that
 * work on it, and mention searches go to a filesystem search that can be aborted.
 */
import { memoryMembers, mentionMembers } from "../../bridge/channels/context.ts";
import { MemoryConfirmationRequest } from "../../shared/context/context-requests.ts";
import type { RequestDoor } from "../core/request-door.ts";
import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import { declineSemanticMemoryCandidate, forgetWorkspaceMemory } from "./memory/confirmation.ts";
import { searchFilesystemMentions } from "./workspace/mention-search.ts";

export function answerContextRequests(door: RequestDoor, host: CorvantaBackendHost): void {
  door.answer(memoryMembers, {
    confirmSemanticMemoryCandidate: (request) =>
      host.confirmSemanticMemoryCandidate(MemoryConfirmationRequest.parse(request)),
    declineSemanticMemoryCandidate: (request) =>
      declineSemanticMemoryCandidate(host, MemoryConfirmationRequest.parse(request)),
    forgetWorkspaceMemory: (workspacePath) => forgetWorkspaceMemory(host, workspacePath),
  });

  // Every key press asks anew, and only the newest answer is shown.
  let search = new AbortController();
  door.answer(mentionMembers, {
    searchMentions({ query, workspacePath = null }) {
      // The abort comes before the new controller is stored, as the older search's signal would be
      // out of reach afterwards. On the first call it aborts a controller that no search uses.
      search.abort();
      search = new AbortController();
      return searchFilesystemMentions(query, workspacePath, search.signal);
    },
  });
}
