// The ready-made characters as the library shows them: without duplicates, filtered and page by page.
import {
  aliases,
  PROMPT_CORVANTA_CHARACTERS,
  type PromptCorvantaCharacter,
  promptCorvantaCharacter,
} from "../../../../shared/media/characters/catalog.ts";
import { currentLanguage } from "../../../texts/texts.ts";
import { ENGLISH_CHARACTERS } from "./english-characters.ts";

export const CHARACTER_LIBRARY_PAGE_SIZE = 24;

const bySlug = new Map(PROMPT_CORVANTA_CHARACTERS.map((character) => [character.slug, character]));

export const PROMPT_CORVANTA_BROWSABLE_CHARACTERS = PROMPT_CORVANTA_CHARACTERS.filter(({ id }) => !aliases.has(id));

/** The character itself, or the one that it duplicates. */
export const canonicalPromptCorvantaCharacter = (id: string): PromptCorvantaCharacter | undefined =>
  promptCorvantaCharacter(aliases.get(id) ?? id);

const GENDERS: Readonly<Record<string, string>> = { 女: "Female", 男: "Male" };

/** The character as the user reads it. The catalogue's own texts are Chinese, and filters compare those. */
export function characterInUserLanguage(character: PromptCorvantaCharacter): PromptCorvantaCharacter {
  const { id, gender } = character;
  const english = ENGLISH_CHARACTERS[Number((aliases.get(id) ?? id).replace("ACTOR_", ""))];
  if (currentLanguage() !== "en-US" || !english) return character;
  const [name, occupation, nationality, appearance, bio] = english;
  return { ...character, name, occupation, nationality, appearance, bio, gender: GENDERS[gender] ?? gender };
}

/** Undefined for the slug of a library case. */
export const characterFromFavorite = (slug: string): PromptCorvantaCharacter | undefined => bySlug.get(slug);

/** An empty text means any value. */
export interface CharacterFilters {
  gender: string;
  /** Two whole numbers of years joined by "-", both included. */
  age: string;
  occupation: string;
}

export const NO_CHARACTER_FILTERS: Readonly<CharacterFilters> = { gender: "", age: "", occupation: "" };

export interface CharacterPage {
  /** From the first page to the requested one. */
  items: PromptCorvantaCharacter[];
  total: number;
  page: number;
  pages: number;
}

export function characterLibraryPage(
  characters: readonly PromptCorvantaCharacter[],
  filters: CharacterFilters & { query: string },
  requestedPage: number,
): CharacterPage {
  const passing = characters.filter(matcherOf(filters));
  const pages = Math.max(1, Math.ceil(passing.length / CHARACTER_LIBRARY_PAGE_SIZE));
  const page = Math.min(Math.max(requestedPage, 1), pages);
  return { items: passing.slice(0, page * CHARACTER_LIBRARY_PAGE_SIZE), total: passing.length, page, pages };
}

function matcherOf({ gender, age, occupation, query }: CharacterFilters & { query: string }) {
  const wanted = query.trim().toLocaleLowerCase();
  const [youngest = 0, oldest = 0] = age.split("-").map(Number);
  return (character: PromptCorvantaCharacter): boolean =>
    (gender === "" || character.gender === gender) &&
    (occupation === "" || character.occupation === occupation) &&
    (age === "" || (character.age !== null && character.age >= youngest && character.age <= oldest)) &&
    (wanted === "" ||
      [character, characterInUserLanguage(character)]
        .flatMap(textsOf)
        .some((text) => text.toLocaleLowerCase().includes(wanted)));
}

const textsOf = ({ name, bio, appearance, occupation, nationality }: PromptCorvantaCharacter) => [
  name,
  bio,
  appearance,
  occupation,
  nationality,
];
