/*
 * Gathers the WeCom functions, the notice and the tool definitions into one object, so that the
 * code which takes it needs no import from this feature. The tool definitions are built anew on
 * each call; the other members are passed on as they are, except for the small prompt test written
 * here.
 */
import { wecomOperationLabel } from "../../../../shared/wecom/operation-labels.ts";
import { isWecomAuthorizationRequired } from "../../../../shared/wecom/user-messages.ts";
import type { WecomRules } from "../../../agent/informational/connected/services.ts";
import { getWecomOperation, validateWecomRequest, wecomRequestCorrection } from "../catalog/catalog.ts";
import { createWecomDownloadDelivery } from "../files/workspace-delivery.ts";
import { wecomConnectorOptions } from "./connector-options.ts";
import { wecomResultDiagnostic } from "./diagnostics.ts";
import { wecomResourceMetadata } from "./resource-metadata.ts";
import { safeWecomResult, WECOM_READ_DATA_NOTICE } from "./safe-result.ts";
import { createWecomTools } from "./tool-definitions.ts";

/** What the turn and its policy, which lie on a lower floor, need to know of WeCom. */
export const createWecomRules = (): WecomRules => ({
  toolDefinitions: createWecomTools(),
  WECOM_READ_DATA_NOTICE,
  // "/wecom-doc", "use /wecom-doc (draft)" and "/wecom-doc(draft)" match. "/wecom-docs" doesn't,
  // because a space, a bracket or the end must follow the name.
  isExplicitWecomDocSkillPrompt: (prompt) => /^(?:Use\s+)?\/wecom-doc(?:[\s(]|$)/i.test(prompt.trim()),
  getWecomOperation,
  validateWecomRequest,
  wecomRequestCorrection,
  wecomOperationLabel,
  isWecomAuthorizationRequired,
  wecomConnectorOptions,
  safeWecomResult,
  wecomResultDiagnostic,
  wecomResourceMetadata,
  createWecomDownloadDelivery,
});
