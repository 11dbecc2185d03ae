/*
 * Holds the English wording of the creative presets, keyed by preset id. Each entry is three
 * strings told apart by position alone: a title, a short teaser, and the full prompt, written as
 * the user's request to the assistant. The ids run from C1-01 to C6-08, six groups of eight: small
 * personal pages, film and video, brand and marketing, sound and music, graphics, and browser
 * games. It is plain data without logic, so an edit changes wording and nothing else.
 */
import type { PresetWords } from "../records.ts";

/**
 * The keys are typed as plain strings, so the compiler won't notice a missing or misspelt id, and
 * looking one up gives undefined at run time. Keep the three strings in order, since swapped ones
 * still type-check. Teaser and prompt often state the same number, as with the five linked puzzles
 * of C6-08 or the 30 seconds of C2-05, so change both together. Prompts that depend on personal
 * facts tell the assistant to ask for them first, as in C1-03; keep that when rewording, or it
 * would have to invent them. A text with both apostrophes and double quotes needs escapes, as in
 * C1-04.
 */
export const creativeInEnglish: Readonly<Record<string, PresetWords>> = {
  "C1-01": [
    "Solar system",
    "Watch the planets orbit",
    "Make an interactive solar system page: eight planets orbit with their true relative periods, with speed and pause controls, and a click on a planet introduces it. One HTML file.",
  ],
  "C1-02": [
    "My year in review",
    "A year on eight cards",
    "Make a swipeable page that reviews my year. Ask me for its most memorable moments and a few numbers, then make eight pages, each with one sentence and a small animation.",
  ],
  "C1-03": [
    "Birthday card",
    "Blow out the candles",
    "Make a birthday card page: a click blows out the candles, confetti falls, and the greeting appears letter by letter. Ask for the person's name and how we know each other first. Be sincere, no clichés.",
  ],
  "C1-04": [
    "What's for dinner?",
    "Let the wheel decide",
    "Make a \"What's for dinner?\" wheel page: options can be added and removed and stay in the browser, the wheel slows down naturally, and the last three results don't repeat. Fit it to a phone.",
  ],
  "C1-05": [
    "Focus timer",
    "A tree for every session",
    "Make a quiet focus timer page: 25 minutes of work and 5 of rest, both adjustable. Each finished session adds a tree to a small garden, which stays in the browser.",
  ],
  "C1-06": [
    "Pixel avatars",
    "Make one of your own",
    "Make a pixel avatar page: hair, eyes, accessories and background can be changed or shuffled, and the result exports as a 512-pixel PNG.",
  ],
  "C1-07": [
    "The 24 solar terms",
    "A scene for each season",
    "Make a page about the 24 Chinese solar terms: each has a small SVG scene, its three signs in nature and a seasonal tip. It opens on the current term and uses traditional Chinese colors.",
  ],
  "C1-08": [
    "Personality quiz",
    "Eight questions, one card",
    'Make a "Which weather are you?" quiz page: eight everyday situations and six results, each with a warm, specific reading on a card that is good to share.',
  ],
  "C2-01": [
    "City in a minute",
    "From dawn to midnight",
    'Write the storyboard for a 60-second film, "This city wakes before you do". Give a table of 12 shots with framing, movement, picture, sound and length, all of which a phone can film.',
  ],
  "C2-02": [
    "Title animation",
    "Five memorable seconds",
    "Make a five-second title animation as a 16:9 web page: scattered lights gather into the channel's name, then a tagline appears. Text and colors can be edited on the page for screen recording.",
  ],
  "C2-03": [
    "Three-minute drama",
    "Two people, one twist",
    "Write a three-minute short film: two characters, one setting, a conflict in the first ten seconds, and a twist that is foreshadowed. Offer three outlines first, and add dialogue once I have chosen.",
  ],
  "C2-04": [
    "Science animation",
    "A raindrop's journey",
    "Make an animated SVG page about the water cycle, starring one drop. It has four acts (evaporation, condensation, rain, runoff), captions that a child can read, and pause and replay.",
  ],
  "C2-05": [
    "Unboxing script",
    "Three points in 30 seconds",
    "Write a script for a 30-second unboxing video. Ask what the product is and who buys it, then list picture, voice-over and captions by the second. The camera must prove all three selling points.",
  ],
  "C2-06": [
    "Travel vlog shot list",
    "Plan the edit before you go",
    "Plan a travel video about three days in the mountains: one storyline, each day's essential shots, cutaways and ambient sound, and their order in a three-minute cut.",
  ],
  "C2-07": [
    "Kinetic type",
    "Make a sentence move",
    "Make a kinetic type page: the sentences that I enter zoom, flip and fade in rhythm. Offer three styles, in 9:16 portrait, with looping.",
  ],
  "C2-08": [
    "Interview guide",
    "Get to the real story",
    "Plan the interview for a five-minute documentary film about someone who has run a small shop for thirty years: 15 questions from light to deep, with follow-ups and the extra shots needed.",
  ],
  "C3-01": [
    "Name and tagline",
    "Ten names with a story",
    "Help me name a new brand. Ask about the product, its customers and the feeling I want, then offer ten names, each with its meaning and a tagline. Warn me of likely clashes and double meanings.",
  ],
  "C3-02": [
    "Brand story",
    "Make it believable",
    "Ask me five questions about how I started, then tell the brand's story in one sentence, in 60 words and in 300 words. Use only the facts that I give you.",
  ],
  "C3-03": [
    "Launch plan",
    "Four weeks, start to finish",
    "Plan a four-week product launch in four stages: teaser, launch, follow-up and review. Give each week's channels, content, share of budget and measures. Ask about the product and budget first.",
  ],
  "C3-04": [
    "Holiday promotion",
    "Five ideas, no discounts",
    "Think of five low-budget holiday promotions for a neighborhood shop, none of them a discount. For each give how it works, the materials, a slogan and the risks.",
  ],
  "C3-05": [
    "Personas",
    "Know who you're talking to",
    "From my product description, sketch three typical users: their situation, what they care about, why they hesitate, and one line that would win them. Mark what is a guess and how to check it.",
  ],
  "C3-06": [
    "Ten ad lines",
    "One point, ten ways",
    "Give me ten ad lines for a selling point that I name, from different angles such as scene, contrast, number and question. Keep each under twelve words, without absolute claims.",
  ],
  "C3-07": [
    "Brand partnership",
    "Find the right match",
    "Think of three partnerships for a tea brand. Say why each fits, what the joint product is and what both sides gain, then turn the best into a one-page proposal.",
  ],
  "C3-08": [
    "Positioning map",
    "Find the empty spot",
    "Analyze five main competitors in my market from public sources, and cite them. Compare price, audience and claims, draw a positioning map, and point out the openings.",
  ],
  "C4-01": [
    "Keyboard piano",
    "Play it with your keys",
    'Make a two-octave web piano with Web Audio, played by keyboard or mouse, with recording, playback and a play-along of "Twinkle, Twinkle, Little Star".',
  ],
  "C4-02": [
    "Drum machine",
    "A beat in a few clicks",
    "Make a 16-step drum machine page: kick, snare, hi-hat and clap synthesized with Web Audio, adjustable tempo, three sample beats, and a way to keep my own.",
  ],
  "C4-03": [
    "Ambient mixer",
    "Rain, waves and wind",
    "Make an ambient sound page: rain, waves and wind synthesized with Web Audio, each with a volume slider, and a timer that fades them out. Use dark colors for bedtime.",
  ],
  "C4-04": [
    "Music visualizer",
    "See the shape of a song",
    "Make a music visualizer page: drop in an audio file and the picture moves with its spectrum, as bars, a ring or particles, also in full screen. The audio stays on this computer.",
  ],
  "C4-05": [
    "Song lyrics",
    "Turn a memory into a song",
    "Ask who the song is for and which moment I remember, then give me folk lyrics: two verses, a chorus and a bridge, with natural rhymes, concrete images and simple guitar chords.",
  ],
  "C4-06": [
    "Plan a podcast",
    "Ready for episode one",
    "Help me plan a podcast. Talk with me about my interests and experience, then suggest a name, a focus, six episode topics, and the opening and 30-minute outline of the first.",
  ],
  "C4-07": [
    "Ear trainer",
    "Five minutes of intervals",
    "Make an ear training page that plays two notes and asks for the interval. Start with three intervals, get harder after a streak, repeat the ones I miss, and show my score.",
  ],
  "C4-08": [
    "Metronome",
    "Work up to tempo",
    "Make an accurate web metronome: 40 to 240 BPM, time signatures and accents, tap tempo, and an option to speed up every few bars for practice.",
  ],
  "C5-01": [
    "Geometric logos",
    "Simple shapes, six ways",
    "Design six geometric logo drafts for my brand. Ask for its name and field, draw them in SVG, and show them on one page against light and dark backgrounds and at small sizes.",
  ],
  "C5-02": [
    "Color palette",
    "From one color to a set",
    "Make a palette page: pick a main color to get its shades, accents and neutrals, see whether text contrast is sufficient, and copy them as CSS variables.",
  ],
  "C5-03": [
    "Flowing lines",
    "Art that never repeats",
    "Make generative art on a canvas: thousands of fine lines follow a noise field. Density, colors and seed are adjustable, and the result exports as a high-resolution wallpaper.",
  ],
  "C5-04": [
    "Layered landscape",
    "Hills that follow the hour",
    "Draw a layered landscape in SVG: distant hills, mist, birds and a small boat. The sky follows the time of day, with slight parallax as the mouse moves. One web page.",
  ],
  "C5-05": [
    "Weather icons",
    "Twelve in one style",
    "Design 12 weather icons on a 24-pixel grid with uniform strokes and corners, each as its own SVG file, and a page that previews them.",
  ],
  "C5-06": [
    "Seamless patterns",
    "Tiles without an edge",
    "Make a pattern generator page that repeats petals, meanders and clouds, with adjustable size, spacing and colors, and exports a seamless SVG tile.",
  ],
  "C5-07": [
    "Set a verse",
    "One line, four layouts",
    'Set "I walk to where the water ends, and sit to watch the clouds rise" in four layouts: spacious, grid, large overprint and circular. Put them on one page where the line can be replaced.',
  ],
  "C5-08": [
    "Infographic",
    "Numbers that tell a story",
    "Turn my data into a long infographic page: a headline that states the finding, three key numbers and two or three charts, with sources. Ask me for the data and the audience first.",
  ],
  "C6-01": [
    "Neon snake",
    "A classic with power-ups",
    "Make a neon snake game for the browser: arrow keys and swipes, power-ups for slowing down and passing through walls, pause, and a high score that stays in the browser.",
  ],
  "C6-02": [
    "Bubble tea merge",
    "From pearl to jumbo cup",
    "Make a bubble tea merging game for the browser: slide tiles on a four-by-four board, and equal ingredients merge, from a pearl up to a jumbo cup. Smooth animation, one undo.",
  ],
  "C6-03": [
    "Asteroid dodge",
    "Outlast the meteor storm",
    "Make a browser game in which a ship dodges asteroids: collected energy raises a shield, it gets harder with time, with particles, synthesized sound and a one-key restart.",
  ],
  "C6-04": [
    "Text adventure",
    "Last train, three endings",
    "Make a text adventure for the browser, set on a last train that never stops: at least 15 scenes, three items and three endings, saved games, and choices that matter.",
  ],
  "C6-05": [
    "Memory cards",
    "Find the animal pairs",
    "Make a memory game for children in the browser: little SVG animals, three levels, a count of moves and time, and large buttons for a tablet.",
  ],
  "C6-06": [
    "Five in a row",
    "Play against the computer",
    "Make a five-in-a-row game for the browser, for two players or against three levels of computer. Allow undo, and mark the last move and the winning five.",
  ],
  "C6-07": [
    "Pocket farm",
    "Sow, water, harvest",
    "Make an idle farming game for the browser: sow, water and harvest, and spend coins on new crops and land. Crops grow while I'm away, and progress stays in the browser.",
  ],
  "C6-08": [
    "Escape room",
    "Five linked puzzles",
    "Make a point-and-click escape game for the browser: one study, five linked puzzles, an inventory and graded hints. Every clue is in the room; check that it can be solved.",
  ],
};
