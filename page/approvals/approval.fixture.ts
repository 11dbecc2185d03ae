/*
 * Builds approvals for tests from fixed defaults, so that a test names only the members it is
 * about.
 */
import type { ApprovalRequest } from "../../shared/approvals/approval-request.ts";

export const approval = (changes: Partial<ApprovalRequest> = {}): ApprovalRequest => ({
  id: "approval-1",
  sessionId: "session-1",
  kind: "command",
  title: "Run command",
  detail: "",
  permissionLabel: "Command execution approval",
  ownershipRevision: 1,
  ...changes,
});

/**
 * The changes are spread last and not merged deeply: passing a commandPermission replaces the
 * whole default one.
 */
export const commandApproval = (changes: Partial<ApprovalRequest> = {}): ApprovalRequest =>
  approval({
    commandPermission: {
      command: "npm test",
      commandFingerprint: "f1",
      workspacePath: "/projects/project",
      policyRevision: 1,
      allowSession: true,
    },
    ...changes,
  });
