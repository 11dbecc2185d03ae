/*
 * Builds what a recommendation is based on from the envelope: its objective, the active items for
 * that scope, the bound attachments and at most one uncertainty. An envelope without an objective
 * is refused with an error. The payload is filled first, then passed to fit with its budget, and
 * only then turned into a projection, so the projection describes the payload as fit left it.
 */
import {
  type VideoCorvantaContextEnvelope as Envelope,
  isBound,
  recommendationVersionOf,
} from "../../../../shared/video/context/envelope.ts";
import {
  PROJECTION_BUDGETS,
  projection,
  type RecommendationPayload,
  type VideoCorvantaProjection,
} from "../../../../shared/video/context/frozen-context.ts";
import { asOmissible } from "./attachments.ts";
import type { Omissible } from "./envelope.ts";
import { active, fit, valuesOf } from "./fit.ts";

interface CompiledRecommendation {
  payload: RecommendationPayload;
  projection: VideoCorvantaProjection<RecommendationPayload>;
  omissions: Omissible[];
}

export function compileVideoCorvantaRecommendation(envelope: Envelope): CompiledRecommendation {
  if (!envelope.objective) throw new Error("Video Corvanta context requires an objective for recommendation");
  const { preferences, constraints, exclusions } = active(envelope, "recommendation");
  const materials = envelope.attachments.filter(isBound);
  // With no open question this is undefined, and the spread below then leaves the key out of the
  // payload.
  const [uncertainty] = envelope.uncertainties;
  const payload: RecommendationPayload = {
    schemaVersion: 1,
    envelopeVersion: recommendationVersionOf(envelope),
    objective: envelope.objective.value,
    preferences: valuesOf(preferences),
    constraints: valuesOf(constraints),
    exclusions: valuesOf(exclusions),
    materials: materials.map(({ role, displayName }) => ({ role, readiness: "ready", label: displayName })),
    ...(uncertainty && { uncertainty: uncertainty.value }),
  };
  // Each pair joins a payload list to the entries it was made from. For materials both sides are
  // mapped from the same array, so equal positions mean the same attachment.
  const omissions = fit(payload, PROJECTION_BUDGETS.recommendation, [
    [payload.constraints, constraints],
    [payload.preferences, preferences],
    [payload.exclusions, exclusions],
    [payload.materials, materials.map(asOmissible)],
  ]);
  return { payload, projection: projection(payload), omissions };
}

export const projectVideoCorvantaRecommendation = (envelope: Envelope): CompiledRecommendation["projection"] =>
  compileVideoCorvantaRecommendation(envelope).projection;
