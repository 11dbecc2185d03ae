import { words } from "../../../../shared/text/words.ts";

/** How one asks, not what about. One list a language: the "comment" of a French question is a subject in an English one. */
const byLanguage = [
  `a about after all am an and any anything are as at be been before between but by can could did do does explain find
    for from get give had has have he her here him his how i if in instead into is it its know long many may me might
    much must my need no not of often on or our please shall she should show so some something tell than that the their
    them then there these they this those to us was we were what when where which while who whom whose why will with
    without would you your`,
  `aber alle als am an auch auf aus bei bitte das dem den der des die du ein eine einem einen einer er es für gibt hat
    habe haben hatte ich ihr im in ist kann können lange man mein meine mich mir mit muss müssen nach nicht noch oder oft
    sein sich sie sind soll sollen und uns unser unsere unseren viel viele von wann war warum was welche welchen welcher
    welches wem wen wer werden wie wieso wieviel wir wird wo zu zum zur über`,
  `a ai au aux avec avoir avons ce ces cet cette combien comment dans de des dois du elle en est et faire faut il ils je
    la le les leur ma mais me mes moi mon ne nos notre nous on ont ou où par pas peut peux pour pourquoi qu quand que
    quel quelle quelles quels qui quoi sa se ses son sont sur ta tu un une votre vous`,
  `a al como cómo con cual cuál cuales cuáles cuando cuándo cuanto cuánto cuanta cuánta cuantas cuántas cuantos cuántos
    de debo del donde dónde el ella en es esta este está están hay la las lo los más me mi mis no nos nuestra nuestro o
    para por puede puedo que qué quien quién se ser si sin son su sus tengo tenemos tiene un una y yo`,
].map((list) => new Set(words(list)));

const chinese =
  /[为為]?什[么麼](?:时候|時候)?|怎[么麼样樣]|如何|多[少久长長大]|哪[里裡儿兒些个個种種]|[几幾][个個天次年月位条種种]|是否|是不是|有没有|能不能|应该|應該|可以|需要|请问|請問|告诉|告訴|一下|我[们們有]|[这這那][个個些]|[的了吗嗎呢吧]/g;

/** Tells the words of asking, in the language of which the question has most. */
export function askingWordsOf(question: readonly string[]): (word: string) => boolean {
  const countIn = (list: ReadonlySet<string>) => question.filter((word) => list.has(word)).length;
  const asking = byLanguage.reduce((best, list) => (countIn(list) > countIn(best) ? list : best));
  return (word) => word.split(/[ -]/).every((part) => asking.has(part));
}

/** What is left of the Chinese text between the words of asking. */
export const chineseSubjects = (question: string): string[] =>
  question.replace(chinese, " ").match(/\p{Script=Han}{2,}/gu) ?? [];
