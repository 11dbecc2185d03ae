/*
 * Condenses what is stated about a model into a descriptor with a key for comparison. isKnown
 * decides first, and the capability fields follow from it. The context window is not part of the
 * key, so models that differ only in size share one.
 */
import { isNonBlank } from "../../../shared/rules.ts";

export interface ModelFacts {
  modelId: string;
  providerId: string;
  endpointTypes?: readonly string[];
  contextWindow?: number;
  supportsTools?: boolean;
  toolContractVersion?: string;
}

export interface ModelCompatibilityDescriptor {
  modelId: string;
  providerId: string;
  protocol: string;
  endpointTypes: string[];
  text: boolean;
  multimodal: boolean;
  supportsTools: boolean | null;
  toolContractVersion: string;
  contextWindow: number | null;
  source: "known" | "unknown";
  /** Equal for models between which a session can switch as it is. */
  compatibilityKey: string;
}

/** A model is known when all is stated that sizes and tools are planned with; of any other nothing is assumed. */
export function resolveModelCompatibility(facts: ModelFacts): ModelCompatibilityDescriptor {
  // Sorted as a copy: the caller's list stays as it was, and the order of listing cannot change
  // the key. From "responses" and "chat" the protocol becomes "chat".
  const endpointTypes = [...(facts.endpointTypes ?? [])].sort();
  const protocol = endpointTypes[0] ?? "unknown";
  const known = isKnown(facts);
  const multimodal = known && endpointTypes.some((type) => /vision|multimodal|responses/i.test(type));
  // Null means not known, which is different from false, a stated lack of tools.
  const supportsTools = known ? facts.supportsTools! : null;
  const toolContractVersion =
    supportsTools === null ? "unknown" : supportsTools ? facts.toolContractVersion!.trim() : "none";
  return {
    modelId: facts.modelId,
    providerId: facts.providerId,
    protocol,
    endpointTypes,
    text: known,
    multimodal,
    supportsTools,
    toolContractVersion,
    contextWindow: known ? facts.contextWindow! : null,
    source: known ? "known" : "unknown",
    compatibilityKey: [protocol, endpointTypes.join(","), known, multimodal, supportsTools, toolContractVersion].join(
      "|",
    ),
  };
}

/**
 * A window that is absent, zero, negative or infinite makes the model unknown. A contract version
 * is required only when tools are supported.
 */
function isKnown({ endpointTypes = [], contextWindow, supportsTools, toolContractVersion }: ModelFacts): boolean {
  return (
    endpointTypes.length > 0 &&
    Number.isFinite(contextWindow) &&
    contextWindow! > 0 &&
    typeof supportsTools === "boolean" &&
    (!supportsTools || isNonBlank(toolContractVersion))
  );
}
