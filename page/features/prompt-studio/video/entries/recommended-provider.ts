import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import { canonicalPromptLibraryModel } from "../../library/model/model-names.ts";
import type { PromptCorvantaVideoState, VideoStudio } from "../studio.ts";

/** Any other model is left to the default provider. */
const PROVIDERS: Readonly<Record<string, string>> = {
  "Seedance 2.5": "tokendance-seedance-25",
  "Seedance 2.0": "tokendance-seedance-20",
};

/** What suits the models that a case names: one of the gateway's if the account has it. */
export function recommendedProviderForVideoCase(
  { options }: Pick<VideoStudio, "options">,
  { recommendedModels }: Pick<PromptLibraryCase, "recommendedModels">,
): Pick<PromptCorvantaVideoState, "providerId" | "model"> {
  const names = recommendedModels.map(canonicalPromptLibraryModel);
  const models = new Map(
    options.videoBilling.models().map(({ id, label }) => [canonicalPromptLibraryModel(label), id]),
  );
  const model = names.map((name) => models.get(name)).find(Boolean);
  if (model) return { providerId: "velmora", model };
  const known = names.find((name) => Object.hasOwn(PROVIDERS, name));
  return { providerId: known ? PROVIDERS[known]! : "qianfan" };
}
