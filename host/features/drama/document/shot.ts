/*
 * Checks the form of a shot, field by field, through the tables `required` and `optional`. Whether
 * the references fit together is left to `validateDramaShotReferences`, so a shot in frames mode
 * without a first frame still parses.
 */
import {
  DRAMA_REFERENCE_ROLES,
  DRAMA_VIDEO_TIERS,
  type DramaReferenceMode,
  type DramaShot,
  type DramaShotReferenceBinding,
} from "../../../../shared/drama/project-records.ts";
import {
  boundedText,
  count,
  exactKeys,
  identifier,
  knownKeys,
  listOf,
  members,
  oneOf,
  optionalMembers,
  text,
  textList,
} from "./field-checks.ts";

const required = {
  id: identifier,
  durationMs: count,
  assetRevisionIds: textList,
  generationAttemptIds: textList,
  prompt: text,
};

/**
 * The table is built when the module loads and can name `parseBinding` because function
 * declarations are hoisted; a const further down would throw.
 */
const optional = {
  reviewReason: boundedText(1000),
  referenceMode: oneOf<DramaReferenceMode>(["reference", "frames"]),
  referenceBindings: listOf(parseBinding),
  mode: oneOf(DRAMA_VIDEO_TIERS),
  channel: text,
  subtitle: text,
  directorDocumentUri: text,
};

const known = [...Object.keys(required), ...Object.keys(optional)];

export function parseShot(value: unknown): DramaShot {
  const fields = knownKeys(value, "shot", known);
  return { ...members(fields, "shot", required), ...optionalMembers(fields, "shot", optional) };
}

function parseBinding(value: unknown): DramaShotReferenceBinding {
  const fields = exactKeys(value, "shot reference binding", ["assetRevisionId", "role"]);
  // The fixed message takes the place of a label, hence the empty one. It is worded as in
  // `validateDramaShotReferences`.
  const role = oneOf(DRAMA_REFERENCE_ROLES, "shot reference role is invalid")(fields.role, "");
  return { assetRevisionId: identifier(fields.assetRevisionId, "shot reference assetRevisionId"), role };
}
