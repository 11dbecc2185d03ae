// The one game that the practice partner writes, whatever was asked for.
import packages from "../../resources/website-cloner/packages.json" with { type: "json" };

/**
 * Values stay plain objects in the map below and become text here, indented by two spaces.
 * `package.json` and `blueprint.json` go through it. The app reads the second one back as `rules`,
 * so `thingsPerSecond`, `hazardShare` and `fallSpeed` must be spelled alike in both places. A
 * missing number raises no error: it makes a comparison in `step` false, or turns `thing.y` into
 * NaN.
 */
const json = (value: unknown) => JSON.stringify(value, null, 2);

/**
 * The text of `src/App.jsx`. Backticks and `${` inside it are escaped so that the score is filled
 * in by the running game, not here. Game state lives in variables of one effect, outside React:
 * `draw` runs `step`, paints and books the next frame, and the effect's cleanup cancels that frame
 * and drops the listeners. A step covers at most 50 ms, so after a pause nothing leaps: at 10
 * points things fall 160 + 4 * 10 = 200 px a second, 10 px in the longest step. After a caught
 * hazard `step` rests until `restart`.
 */
const app = `import { useEffect, useRef } from "react"
import rules from "../blueprint.json"

const WIDTH = 480
const HEIGHT = 560

export default function App() {
  const canvas = useRef(null)
  useEffect(() => {
    const pen = canvas.current.getContext("2d")
    let [x, things, score, failed, last, frame] = [WIDTH / 2, [], 0, false, 0, 0]
    function restart() {
      if (failed) [things, score, failed] = [[], 0, false]
    }
    function step(seconds) {
      if (Math.random() < rules.thingsPerSecond * seconds) {
        things.push({ x: Math.random() * WIDTH, y: -12, isHazard: Math.random() < rules.hazardShare })
      }
      things = things.filter((thing) => {
        thing.y += (rules.fallSpeed + 4 * score) * seconds
        const isCaught = Math.abs(thing.x - x) < 44 && Math.abs(thing.y - (HEIGHT - 30)) < 16
        if (isCaught && thing.isHazard) failed = true
        else if (isCaught) score++
        return !isCaught && thing.y < HEIGHT
      })
    }
    function draw(time) {
      if (!failed) step(Math.min(time - last, 50) / 1000)
      last = time
      pen.clearRect(0, 0, WIDTH, HEIGHT)
      pen.font = "24px sans-serif"
      for (const thing of things) {
        pen.fillStyle = thing.isHazard ? "#f56" : "#fd5"
        pen.fillText(thing.isHazard ? "✖" : "★", thing.x - 12, thing.y + 8)
      }
      pen.fillStyle = "#eef"
      pen.fillRect(x - 36, HEIGHT - 30, 72, 12)
      pen.fillText(failed ? \`得分 \${score}，按空格或点击重来\` : \`得分 \${score}\`, 16, 36)
      frame = requestAnimationFrame(draw)
    }
    const listening = new AbortController()
    const listen = (target, name, listener) => target.addEventListener(name, listener, listening)
    listen(window, "keydown", ({ key }) => {
      x = Math.max(0, Math.min(WIDTH, x + ({ ArrowLeft: -32, ArrowRight: 32 }[key] ?? 0)))
      if (key === " ") restart()
    })
    listen(canvas.current, "pointermove", (event) => (x = event.offsetX))
    listen(canvas.current, "pointerdown", restart)
    frame = requestAnimationFrame(draw)
    return () => {
      listening.abort()
      cancelAnimationFrame(frame)
    }
  }, [])
  return (
    <main>
      <canvas ref={canvas} width={WIDTH} height={HEIGHT} />
      <p>练习用的示例游戏：用方向键或指针接住 ★，躲开 ✖。</p>
    </main>
  )
}
`;

/** By path in the project. */
export const practiceGame: Record<string, string> = {
  "package.json": json({
    name: "star-catcher",
    private: true,
    type: "module",
    scripts: { dev: "vite", build: "vite build" },
    dependencies: { react: packages.dependencies.react, "react-dom": packages.dependencies["react-dom"] },
    devDependencies: { vite: "^7.0.0" },
  }),
  "vite.config.js": 'export default { base: "./", esbuild: { jsx: "automatic" } }',
  "index.html":
    '<!doctype html>\n<meta charset="utf-8">\n<title>接星星</title>\n<div id="root"></div>\n<script type="module" src="./src/main.jsx"></script>',
  "src/main.jsx":
    'import { createRoot } from "react-dom/client"\nimport App from "./App.jsx"\nimport "./styles.css"\n\ncreateRoot(document.getElementById("root")).render(<App />)',
  "src/App.jsx": app,
  "src/styles.css":
    "body { background: #12142a; color: #aab; font-family: sans-serif; text-align: center; }\ncanvas { background: #1d2145; border-radius: 12px; touch-action: none; }",
  "game-gdd.md":
    "# 接星星\n\n练习用的示例，不是按你的想法生成的。\n\n接住星星得一分，碰到障碍就结束；得分越高，落得越快。",
  "blueprint.json": json({ thingsPerSecond: 2, hazardShare: 0.3, fallSpeed: 160 }),
  "playtest.md": "# 试玩\n\n假设：不看说明也能在十秒内得分。\n\n1. 请三个人各玩一局。\n2. 记下第一次得分的时间。",
};
