export interface MissingResource {
  /** The page or stylesheet that holds the reference. */
  referencedBy: string;
  reference: string;
  resolvedPath: string;
}

export interface HtmlDeliveryReport {
  entryPath: string;
  /** "incomplete" when a local resource is missing; "unverified" when none is but something couldn't be checked. */
  status: "complete" | "incomplete" | "unverified";
  missingLocal: MissingResource[];
  externalReferences: string[];
  /** Each followed by its reason in parentheses. */
  unresolvedReferences: string[];
}

export function incompleteHtmlDeliveryMessage(reports: readonly HtmlDeliveryReport[]): string {
  const findings = reports
    .filter(({ status }) => status !== "complete")
    .flatMap(({ entryPath, missingLocal, unresolvedReferences }) => [
      `页面：${entryPath}`,
      ...missingLocal.map(({ reference, referencedBy }) => `缺少本地资源：${reference}（引用自 ${referencedBy}）`),
      ...unresolvedReferences.map((entry) => `尚未核验：${entry}`),
    ]);
  return [
    "HTML 已写入，但网页交付尚未完整。",
    ...findings,
    "已保留现有文件。请补齐配套资源后再验收；当前未通过网页完整性检查。",
  ].join("\n");
}
