/*
 * Holds the English title, description and prompt of preset cards, keyed by preset id. The module
 * is plain data: records.ts spreads it into one table with the office and creative words, and the
 * getters that `presets` builds look a card's id up there while the page language is "en-US". In
 * other languages the title, description and prompt come from the card's own row. The prompts here
 * also matter outside English, because `everyPrompt` returns them in any language and
 * `titleBesideCard` searches a thread's text for them.
 */
import type { PresetWords } from "../records.ts";

/**
 * A key has to match its preset's id exactly. The type accepts any string, so a misspelled key
 * still compiles, and the card then falls back to its row's own words even in English. The tuple
 * is read by position: for "poster-music", index 0 gives the title "Festival poster", 1 the line
 * "Summer, grass and sound" and 2 the prompt. All three are strings, so swapped entries pass the
 * type check as well. This table is spread last into the merged one, so a key that also occurs in
 * the office or creative words takes its value from here.
 */
export const legacyInEnglish: Readonly<Record<string, PresetWords>> = {
  "web-clone": [
    "Rebuild a site",
    "Its layout, your content",
    "I'd like a home page that follows another site's layout. Ask me for its address and my content, study its structure and colors, then rebuild it with original text and graphics, fit for phones.",
  ],
  "web-ai-trend": [
    "AI trends feature",
    "The year, with sources",
    "Look up the past year's main advances in AI and make a feature page: a timeline, five trends explained and charts of key figures, with a source link for every fact.",
  ],
  "web-sneaker": [
    "Sneaker launch page",
    "Try another color",
    "Make a launch page for a light running shoe: a large SVG shoe with switchable colors, then three technical highlights, a size chart and a buy button. Keep it crisp and fast.",
  ],
  "web-nature": [
    "Conservation site",
    "Climb as you scroll",
    "Make a home page for a mountain conservation project: scrolling climbs from valley to snow line past the plants and animals of each height, and ends with a call for volunteers. Calm colors, SVG drawings.",
  ],
  "web-portfolio": [
    "Portfolio",
    "Let your work speak",
    "Help me make a portfolio site. Ask for my profession and three best pieces, then build an introduction, project pages and contact details, with generous space and light and dark themes.",
  ],
  "web-coffee": [
    "Café website",
    "Menu, story and directions",
    "Make a one-page site for a corner café: this season's beans, the drinks menu, its story, opening hours and address. Warm paper tones, phones first.",
  ],
  "web-launch": [
    "Product page",
    "Its value on one screen",
    "Make a launch page for a team notes tool: a one-line promise, a picture of the interface, three core features, pricing and questions. The whole page leads to one action: start a trial.",
  ],
  "ppt-pixel": [
    "History of pixel games",
    "A talk in 8-bit style",
    'Make a 10-slide presentation, "A Short History of Pixel Games", for a casual talk: from hardware limits to the indie revival, one idea a slide, in retro pixel style.',
  ],
  "ppt-wuhan": [
    "A trip to Wuhan",
    "Two rivers, three days",
    "Make a 12-slide introduction to Wuhan for first-time visitors: its three towns, a three-day route, breakfasts to try and how to get around, in river blue and cherry-blossom pink.",
  ],
  "ppt-paper": [
    "Present a paper",
    "One paper in 15 minutes",
    "Turn the attached paper into a 15-minute group talk: question, method, experiments, limits and what we can use. Keep the figures true to the paper, with page numbers, in a plain style.",
  ],
  "ppt-robot": [
    "Robots for kids",
    "A lesson for children",
    'Make a 10-slide lesson, "How Robots See, Think and Move", for ten-year-olds: everyday comparisons, three questions along the way and a classroom game at the end.',
  ],
  "ppt-japanese-food": [
    "Japanese cooking",
    "Start with the stock",
    "Make a 10-slide introduction to Japanese cooking: stock and seasoning, seasonal ingredients, common dishes and table manners. Off-white, spacious, at most 40 words a slide.",
  ],
  "ppt-ai": [
    "AI proposal",
    "Twelve slides for the board",
    "Make a 12-slide proposal to management on bringing AI into the company: three pilots, how to estimate costs and gains, the risks and a 90-day plan. Mark the assumptions.",
  ],
  "poster-music": [
    "Festival poster",
    "Summer, grass and sound",
    'Portrait music festival poster titled "Summer Echoes". A stage on the grass at sunset, sound waves as colored rings, screen-print texture, orange against deep blue, room at the bottom for line-up and dates.',
  ],
  "poster-coffee": [
    "New coffee poster",
    "Autumn in a cup",
    'Portrait poster for a new coffee, titled "Osmanthus Latte". A latte on a wooden table, scattered blossoms, afternoon side light, cream background, much empty space above, soft lettering.',
  ],
  "poster-exhibition": [
    "Exhibition poster",
    "Geometry and space",
    'Portrait art exhibition poster titled "Between Shapes". A red circle and black lines in an asymmetric composition, off-white paper texture, grid layout, dates and venue small at the bottom left.',
  ],
  "poster-launch": [
    "Launch event poster",
    "Only a rim of light",
    'Portrait product launch poster titled "Coming Soon". On a dark background a blue rim light traces the product\'s silhouette. Centered and minimal, with room below for the date.',
  ],
  "poster-hiring": [
    "Hiring poster",
    "A seat saved for you",
    'Portrait hiring poster titled "Only You Are Missing". Flat illustration: people around a table in a bright office, one yellow chair empty. Room below for the roles and a QR code.',
  ],
  "poster-citywalk": [
    "City walk poster",
    "A route as a picture",
    'Portrait city walk poster titled "Slow Weekend". A hand-drawn map on which a dotted line links a bookshop, an old street, a park and the river. Watercolor, fresh green and warm yellow.',
  ],
  "media-redbook": [
    "Product post",
    "Like a friend's tip",
    "Help me with a post that recommends a product. Ask about it and my real experience, then give five titles, about 250 words of text, picture ideas and hashtags. Include its drawbacks.",
  ],
  "media-wechat": [
    "Long read",
    "Read to the very end",
    "Help me with an article of about 1,200 words. Settle the topic, readers and main idea with me and outline it first. Open with a story, and give each section a concrete example.",
  ],
  "media-short-video": [
    "Short video script",
    "Hook them in three seconds",
    "Script a 60-second explainer for the camera. Ask for the topic, then offer three openings. Make one point in short sentences that are easy to say, and mark pauses and caption highlights.",
  ],
  "media-calendar": [
    "Content calendar",
    "A month of ideas",
    "Plan next month's content calendar for my account. Ask about its focus and how often I post, then give each post a title, format and purpose, with holidays in mind, as a CSV table.",
  ],
  "media-event": [
    "Follower event",
    "Simple rules, easy to join",
    "Plan a seven-day event for my followers: theme, rules, prizes, each day's post and how winners are drawn. The rules fit in three sentences and don't push anyone to share.",
  ],
  "media-review": [
    "Account review",
    "See which posts work",
    "Analyze the attached account data: find the best and worst posts, compare the effect of topic, title and timing, and suggest three changes to try next month.",
  ],
  "app-habit": [
    "Habit tracker",
    "See every day add up",
    "Make a phone-sized web prototype of a habit tracker: today's list, streaks, a monthly heat map and new habits. Checking in feels lively, and the data stays in the browser.",
  ],
  "app-travel": [
    "Trip planner",
    "Route, budget and packing",
    "Make a phone-sized web prototype of a trip planner: a day-by-day plan that can be dragged, a budget and a packing list, with a sample three-day trip.",
  ],
  "app-fitness": [
    "Workout log",
    "Progress, set by set",
    "Make a phone-sized web prototype of a workout log: plans, weights and repetitions, a rest timer and progress charts. Dark, and usable with one hand.",
  ],
  "app-reading": [
    "Bookshelf",
    "Progress and quotes",
    "Make a phone-sized web prototype of a reading log: a shelf, progress, quote cards and a yearly goal. Paper colors, searchable quotes.",
  ],
  "app-budget": [
    "Expense tracker",
    "An entry in three seconds",
    "Make a phone-sized web prototype of an expense tracker: quick entry on a keypad, monthly spending by category, the remaining budget and CSV export.",
  ],
  "app-pet": [
    "Pet diary",
    "Meals, weight and shots",
    "Make a phone-sized web prototype of a pet care app: profiles, a feeding log, a weight chart and vaccination dates. Soft and warm, for several pets.",
  ],
  "game-demo": [
    "Playable prototype",
    "Play first, polish later",
    "Make a side-scrolling platformer prototype that plays in the browser: one level with a double jump, moving platforms and stars to collect. Get the controls right first.",
  ],
  "dev-dashboard": [
    "Admin dashboard",
    "Metrics, trends, details",
    "Make an admin home page: four key metrics, a trend chart, shares by channel and an order table to sort and filter, all following one date range. Use data that is marked as a sample.",
  ],
  "dev-clone": [
    "Clone a web page",
    "From address to static site",
    "Clone this website as a static site that I can go on editing, with its texts, its order of sections and its pictures. The address:",
  ],
  "dev-components": [
    "Component library",
    "Controls in one style",
    "Build basic components in plain HTML and CSS: buttons, fields, selects, tabs, dialogs and notices, with all their states and keyboard support, and a page that shows them.",
  ],
  "dev-login": [
    "Sign-in and sign-up",
    "Every error thought of",
    "Build front-end pages for signing in, signing up and resetting a password: live validation, password strength, loading and error states, keyboard support, and marks where the back end joins.",
  ],
  "dev-commerce": [
    "Shop and cart",
    "From browsing to checkout",
    "Build the front end of a small shop: a product list with filters, variants, a cart and checkout. Count money in cents, handle sold-out items and an empty cart, and take no real payments.",
  ],
  "dev-kanban": [
    "Task board",
    "Drag to change status",
    "Make a task board page with To do, Doing and Done. Cards move by dragging or keyboard and have labels, due dates and search. The data stays in the browser.",
  ],
  "dev-settings": [
    "Settings page",
    "Many options, easy to find",
    "Make a settings page with groups at the left and profile, notification, appearance and security options at the right. It is searchable, changes apply at once, and risky actions ask again.",
  ],
};
