import { words } from "../../../../shared/text/words.ts";
import { askingWordsOf, chineseSubjects } from "./asking-words.ts";

const profileQuestion =
  /我是什么身份|我是谁|我的身份|偏好|沟通方式|输出格式|who am i|my identity|my preference|preferences/i;
const profileTerms = words(`profile preference identity role 我是 身份 角色 偏好 沟通 输出`);

export const isProfileQuestion = (query: string): boolean => profileQuestion.test(query);

/** The words of all scripts that put blanks between them. */
export const spacedWords = (query: string): string[] =>
  query
    .toLowerCase()
    .replace(/[\p{Script=Han}\p{Script=Hiragana}]/gu, " ")
    .match(/[\p{L}\p{N}][\p{L}\p{M}\p{N}_-]*/gu) ?? [];

/** Words, and pairs of Han characters, since Chinese has no blanks to split at. */
export function tokenizeQuery(query: string): string[] {
  const han = query.match(/\p{Script=Han}/gu) ?? [];
  const pairs = han.length === 1 ? han : pairsOf(han);
  return [...new Set([...longWords(query), ...profileTermsFor(query), ...pairs])];
}

/** The terms that tell what the query is about. One that only asks keeps them all. */
export function subjectTerms(query: string): string[] {
  const isAsking = askingWordsOf(spacedWords(query));
  const subjects = [
    ...longWords(query).filter((word) => !isAsking(word)),
    ...profileTermsFor(query),
    ...chineseSubjects(query).flatMap((text) => pairsOf([...text])),
  ];
  return subjects.length > 0 ? subjects : tokenizeQuery(query);
}

const longWords = (query: string) => spacedWords(query).filter((word) => word.length >= 2);

const profileTermsFor = (query: string) => (isProfileQuestion(query) ? profileTerms : []);

const pairsOf = (characters: readonly string[]) =>
  characters.slice(1).map((character, index) => characters[index] + character);
