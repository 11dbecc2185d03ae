/*
 * Runs the Chinese texts of the host's own approval builders through approvalDetailInEnglish and
 * expects no Han character in the result, so a builder line that no pattern matches fails here.
 * The second test checks the opposite: a title or body that an approval quotes must come out
 * untouched, even if it is Chinese.
 */
import { expect, test } from "vitest";
import { buildNodeProjectPreapprovalDetail } from "../../host/agent/texts/approval-details.ts";
import {
  buildGameLiveDemoPreapprovalDetail,
  buildWebsiteClonerEvidenceApprovalDetail,
} from "../../host/features/website-cloner/approval-texts.ts";
import { buildGameLiveDemoProjectApprovalCopy } from "../../host/features/website-cloner/generation/approval-copies.ts";
import { approvalDetailInEnglish, approvalTitleInEnglish } from "./approvals-in-english.ts";

const evidence = { screenshotCount: 3, previewAssetCount: 4, recordedAssetCount: 5, galleryPreviewItemCount: 2 };

// The calls vary a missing and a given address or workspace, and few and many files, because
// detailLines holds separate patterns for these cases.
test.each([
  buildWebsiteClonerEvidenceApprovalDetail(null, ["a.md"]),
  buildWebsiteClonerEvidenceApprovalDetail("https://example.com", ["a.md"]),
  buildGameLiveDemoPreapprovalDetail(null),
  buildGameLiveDemoPreapprovalDetail("/work"),
  buildGameLiveDemoProjectApprovalCopy("/home/mira/game", 2).detail,
  buildGameLiveDemoProjectApprovalCopy("/home/mira/game", 99).detail,
  buildNodeProjectPreapprovalDetail("/work", "Shop", 1, ["a.ts"]),
  buildNodeProjectPreapprovalDetail(
    "/work",
    "Website Cloner",
    40,
    Array(40)
      .fill("a.ts")
      .map((f, i) => i + f),
    evidence,
  ),
  "为当前任务准备以下个人技能：\n- contract-review (1.0.0)，同时启用\n安装和加载完成后自动继续。",
])("no Chinese is left of %j", (detail) => {
  expect(approvalDetailInEnglish(detail)).not.toMatch(/\p{Script=Han}/u);
});

test("what an approval quotes stays as it is", () => {
  // On its own, 生成 A 项目 would match a title pattern; as quoted text it must not.
  expect(approvalTitleInEnglish("新建飞书文档：生成 A 项目")).toBe("New Feishu document: 生成 A 项目");
  // Both lines are traps: $1 could be taken for a replacement group, and the second line is one
  // that detailLines translates.
  const body = "目标站：$1\n安装和加载完成后自动继续。";
  expect(
    approvalDetailInEnglish(
      `目标：飞书个人文档库。批准后创建新文档，不修改已有文档。\n\n标题：周报\n\n正文：\n${body}`,
    ),
  ).toMatch(new RegExp(`\n\nTitle: 周报\n\nText:\n${body.replace("$", "\\$")}$`));
});
