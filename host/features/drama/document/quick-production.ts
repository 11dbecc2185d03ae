/*
 * Checks the record of a quick film: its own fields, its status and a snapshot of the ratio, shots
 * and asset revisions it was made from. The shots and revisions go through the same parsers as
 * those of the project. The snapshot has to be complete in itself, so its ids are looked up within
 * it and not in the surrounding project.
 */
import {
  DRAMA_QUICK_STATUSES,
  type DramaQuickProduction,
  type DramaQuickSnapshot,
} from "../../../../shared/drama/project-records.ts";
import { parseRevision } from "./asset-revision.ts";
import {
  exactKeys,
  identifier,
  idsOf,
  listOf,
  members,
  oneOf,
  optionalMembers,
  ratio,
  references,
  text,
  textList,
  withUniqueIds,
} from "./field-checks.ts";
import { parseShot } from "./shot.ts";

const LABEL = "quick production";

const productionMembers = { id: identifier, episodeId: identifier, attemptIds: textList, selectedTakeIds: textList };
const times = { createdAt: text, updatedAt: text };
const optionalOfProduction = { deliveryId: identifier, errorMessage: text };

export function parseQuickProduction(value: unknown): DramaQuickProduction {
  // The table keys supply most names. `status` and `snapshot` are added by hand because they are
  // parsed apart from the tables.
  const keys = ["status", "snapshot", ...Object.keys({ ...productionMembers, ...times })];
  const fields = exactKeys(value, LABEL, keys, Object.keys(optionalOfProduction));
  const status = oneOf(DRAMA_QUICK_STATUSES)(fields.status, `${LABEL} status`);
  return {
    ...members(fields, LABEL, productionMembers),
    status,
    snapshot: parseSnapshot(fields.snapshot),
    ...members(fields, LABEL, times),
    ...optionalMembers(fields, LABEL, optionalOfProduction),
  };
}

function parseSnapshot(value: unknown): DramaQuickSnapshot {
  const label = `${LABEL} snapshot`;
  const fields = exactKeys(value, label, ["ratio", "shots", "assetRevisions"]);
  const invalid = `${label} is invalid`;
  const snapshot = {
    ratio: ratio(fields.ratio, `${label}.ratio`),
    shots: withUniqueIds(listOf(parseShot, invalid)(fields.shots, label), `${label} shots`),
    assetRevisions: withUniqueIds(listOf(parseRevision, invalid)(fields.assetRevisions, label), `${label} assets`),
  };
  // A revision that exists in the project but not in this snapshot doesn't count, so whoever
  // builds a snapshot must copy in the revisions its shots use.
  const assets = idsOf(snapshot.assetRevisions);
  for (const { id, assetRevisionIds } of snapshot.shots)
    references(assetRevisionIds, assets, `quick production shot ${id}`);
  return snapshot;
}
