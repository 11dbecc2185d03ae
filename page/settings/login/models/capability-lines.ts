import type { VelmoraCapabilities } from "../../../../shared/account/account-records.ts";
import { velmoraMediaModel } from "../../../../shared/account/media-models.ts";
import { t } from "../texts.ts";

/** What a key can be used for, a line for each kind of model. */
export function velmoraCapabilityLines(capabilities: VelmoraCapabilities | undefined): string[] {
  if (!capabilities) return [t("velmora.models.unknown")];
  return (["image", "video", "llm"] as const).map((kind) => {
    const names = capabilities[kind]
      .map((id) => velmoraMediaModel(id)?.label ?? id)
      .join(t("velmora.models.separator"));
    return t("velmora.models.line", { kind: t(`velmora.models.${kind}`), names: names || t("velmora.models.none") });
  });
}
