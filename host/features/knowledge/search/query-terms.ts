import { words } from "../../../../shared/text/words.ts";

const profileQuestion =
  /我是什么身份|我是谁|我的身份|偏好|沟通方式|输出格式|who am i|my identity|my preference|preferences/i;
const profileTerms = words(`profile preference identity role 我是 身份 角色 偏好 沟通 输出`);

export const isProfileQuestion = (query: string): boolean => profileQuestion.test(query);

export const latinRuns = (query: string): string[] => query.toLowerCase().match(/[a-z0-9][a-z0-9_-]*/g) ?? [];

/** Latin words, and pairs of Han characters, since Chinese has no blanks to split at. */
export function tokenizeQuery(query: string): string[] {
  const latin = latinRuns(query).filter((run) => run.length >= 2);
  const han = query.match(/\p{Script=Han}/gu) ?? [];
  const pairs = han.length === 1 ? han : han.slice(1).map((character, index) => han[index] + character);
  return [...new Set([...latin, ...(isProfileQuestion(query) ? profileTerms : []), ...pairs])];
}
