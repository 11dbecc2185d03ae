import { isText } from "../../../shared/rules.ts";

const uuid = "[0-9a-f]{8}-[0-9a-f]{4}-[1-5][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}";
const wholeId = new RegExp(`^${uuid}$`);
const documentFile = new RegExp(`^(${uuid})\\.json$`);
const inputFile = new RegExp(`^(${uuid})\\.(?:json|png|jpg|webp|mp4)$`);
const assetPath = new RegExp(`^assets/(${uuid})\\.(png|webp)$`);

/** Documents, revisions, inputs, jobs and pictures are all named by a lower-case UUID. */
export const isImageToUiId = (value: unknown): value is string => isText(value) && wholeId.test(value);

export const documentIdOfFile = (name: string): string | undefined => documentFile.exec(name)?.[1];

export const idsIn = (text: string): string[] => text.match(new RegExp(uuid, "g")) ?? [];

export const inputIdOfFile = (name: string): string | undefined => inputFile.exec(name)?.[1];

/** A picture's place in a job's workspace, with its id and ending; null for any other text. */
export function parseAssetPath(path: unknown): { assetId: string; extension: "png" | "webp" } | null {
  const found = isText(path) ? assetPath.exec(path) : null;
  return found && { assetId: found[1]!, extension: found[2] as "png" | "webp" };
}
