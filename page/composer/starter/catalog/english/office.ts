/*
 * Holds English words for presets about documents, data, planning, writing and chores, as title,
 * description and prompt under the preset's id. records.ts merges them with two sibling tables
 * when it loads, and a card picks its entry at the moment its title, description or prompt is
 * read, so a change of language needs no new preset objects. `titleBesideCard` also compares these
 * prompts with what a thread says, which makes their exact wording part of how a thread gets its
 * name.
 */
import type { PresetWords } from "../records.ts";

/**
 * Rewording a prompt affects more than the card: text written with the old wording no longer
 * contains the new one, so `titleBesideCard` stops recognizing it. Many prompts speak of something
 * attached, and there the name can come from the attachment: if "doc-summary" is sent unchanged
 * with one file, removing the prompt leaves an empty string and the file's name becomes the title.
 * If the user adds "for the sales team", those words win instead. This table is spread first into
 * the merged one, so the same key in the creative or legacy words would override an entry here.
 */
export const officeInEnglish: Readonly<Record<string, PresetWords>> = {
  "doc-summary": [
    "Summarize",
    "The gist in three minutes",
    "Read the attached document. Give its conclusion in three sentences, then list the main points, the key figures and what I need to follow up, each with its page or section.",
  ],
  "doc-contract": [
    "Review a contract",
    "Sums, dates and risks",
    "Go through the attached contract: list each party's duties, sums, deadlines, and the breach and termination clauses. Quote whatever is vague or works against us, and turn it into questions for a lawyer.",
  ],
  "doc-compare": [
    "Compare versions",
    "See what changed",
    "Compare the two attached versions. List additions, deletions and changes in a table, with changes to sums, dates and duties first. Ignore mere formatting.",
  ],
  "doc-extract": [
    "Extract tables",
    "From PDF to usable data",
    "Extract the tables in the attached PDF as CSV files. Keep their headers and units, join tables that span pages, and list the cells that you are unsure of for me to check.",
  ],
  "doc-proofread": [
    "Proofread",
    "Fix errors, keep your voice",
    "Proofread the attached text for typos, grammar, punctuation and inconsistent terms. List the original, your suggestion and the reason. Keep my tone, and leave the file as it is.",
  ],
  "doc-translate": [
    "Translate",
    "With consistent terms",
    "Translate the attached document between Chinese and English, keeping its headings and tables and using terms consistently. Put the translation in a new file, with a glossary at the end.",
  ],
  "doc-minutes": [
    "Write up minutes",
    "Who does what by when",
    'Turn the attached meeting notes into minutes: decisions, actions and open questions. Give each action an owner and a date, or "to be confirmed" where the notes name none.',
  ],
  "doc-invoices": [
    "Total up invoices",
    "One sheet for expenses",
    "Read the attached invoices and collect date, number, seller, amount and tax in one CSV table with totals. Flag duplicates and incomplete invoices.",
  ],
  "data-dashboard": [
    "Build a dashboard",
    "From table to live charts",
    "Turn the attached table into an interactive web dashboard. Explain each column first, then pick the measures that matter most, with trends, comparisons and filters.",
  ],
  "data-sales": [
    "Review sales",
    "Why they rose or fell",
    "Analyze the attached sales data by month, product and region, and find the three factors that moved it most. Say how you calculated, and keep facts apart from guesses.",
  ],
  "data-clean": [
    "Clean a table",
    "Duplicates, gaps, formats",
    "Check the attached table for duplicate rows, empty cells and inconsistent dates and amounts. Tell me what you found and plan to do, then put the result in a new file.",
  ],
  "data-survey": [
    "Analyze a survey",
    "Hear what people say",
    "Analyze the attached survey results: give the distribution for each question, group open answers into themes with quotes, and end with three recommendations. Mark findings that rest on few answers.",
  ],
  "plan-project": [
    "Plan a project",
    "From goal to first step",
    "Help me break a project into a workable plan. Its goal, deadline and people are below; assume what I left out, and mark it. List milestones, tasks, dependencies and acceptance criteria, and say where delay is most likely.",
  ],
  "plan-weekly": [
    "Weekly report",
    "Turn notes into results",
    "Help me with this week's report. I'll paste my notes; sort them into results, problems and support needed, and next week's plan. Lead with results, don't exaggerate, and stay under 250 words.",
  ],
  "plan-review": [
    "Quarterly review",
    "Slides as a web page",
    "Help me make a 10-slide presentation for my quarterly review as a web page, arranged by results, methods, shortcomings and next steps. My goals, results and key figures are below; leave gaps for what is missing, and invent nothing.",
  ],
  "plan-week": [
    "Plan the week",
    "Important things first",
    "I'll list next week's tasks and meetings. Schedule each day by priority and leave a fifth of the time free. If not everything fits, tell me what to postpone.",
  ],
  "write-email": [
    "Business email",
    "Polite and to the point",
    "Help me with a business email. Ask who it is for, why I'm writing and what they should do, then give a subject and a body, once formal and once friendly.",
  ],
  "write-creator": [
    "Reply to a creator",
    "Read their intent, reply",
    "I'll paste a message from a content creator. Judge their interest in working with us, sum up their price and terms, and draft a reply in their language with an English translation. Promise nothing on my behalf.",
  ],
  "write-notice": [
    "Announcement",
    "Clear on first reading",
    "Help me with an internal announcement. Ask what, for whom and when. Put the main point in the first sentence, say what everyone must do and whom to ask, and add a short version for chat.",
  ],
  "write-resume": [
    "Tailor a résumé",
    "Aim at the job you want",
    "Revise the attached résumé for the job description that I give you: bring out relevant experience and turn duties into concrete results. Ask me where figures are missing; invent nothing.",
  ],
  "chore-folder": [
    "Tidy a folder",
    "See the plan first",
    "Look at the files in this workspace and propose how to sort them by type and date, listing where each would go. Move nothing until I confirm, and delete nothing.",
  ],
  "chore-rename": [
    "Rename in bulk",
    "Hundreds of files at once",
    "Help me with a script that renames files in bulk. Ask for the folder and the naming rule first. By default it only previews old and new names, stops at a clash, and keeps a table for undoing.",
  ],
  "chore-merge": [
    "Merge tables",
    "No more copy and paste",
    'Help me with a script that merges the CSV tables in a folder: align them by header, add a "source file" column, and check the row counts before and after.',
  ],
  "chore-research": [
    "Research a topic",
    "A source for every claim",
    "Help me research a topic. Ask which decision it is for, then consult several reliable sources and give me a one-page brief: conclusion, evidence, disagreements and links.",
  ],
};
