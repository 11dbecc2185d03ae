// A desk with one figure and one camera, for practice. It speaks as the real one does.
const canvas = document.querySelector("canvas");
/**
 * The form has controls named height and zoom, read afresh at each use, so the form itself holds
 * those two settings.
 */
const form = document.querySelector("form");
const paint = canvas.getContext("2d");
/**
 * Across the canvas from 0 at the left edge to 1 at the right, so it holds at any canvas size.
 */
const figure = { x: 0.5 };

/**
 * Repaints everything from figure.x and the form, so it must run after either changes. Sky and
 * floor meet at the horizon and cover the last picture.
 */
function draw() {
  const { width, height } = canvas;
  const horizon = height * Number(form.height.value);
  const sky = paint.createLinearGradient(0, 0, 0, horizon);
  sky.addColorStop(0, "#26324a");
  sky.addColorStop(1, "#b58a6a");
  paint.fillStyle = sky;
  paint.fillRect(0, 0, width, horizon);
  paint.fillStyle = "#3a3f49";
  paint.fillRect(0, horizon, width, height - horizon);
  paint.strokeStyle = "#ffffff22";
  for (let line = -20; line <= 20; line += 1) {
    paint.beginPath();
    paint.moveTo(width / 2, horizon);
    paint.lineTo(width / 2 + line * 180, height);
    paint.stroke();
  }

  const size = 170 * Number(form.zoom.value);
  // The feet stand below the horizon in proportion to the zoom: at zoom 1, size is 170 and the
  // feet are 136 pixels below it.
  const [x, feet] = [figure.x * width, horizon + size * 0.8];
  paint.fillStyle = "#e9d6c3";
  paint.beginPath();
  paint.arc(x, feet - size * 1.75, size * 0.2, 0, 2 * Math.PI);
  paint.fill();
  paint.fillStyle = "#2b5f75";
  paint.beginPath();
  paint.roundRect(x - size * 0.26, feet - size * 1.5, size * 0.52, size * 1.5, size * 0.2);
  paint.fill();
  paint.fillStyle = "#ffffffaa";
  paint.font = "22px system-ui";
  paint.fillText("练习画面", 24, height - 24);
}

/**
 * Functions, so that each request reads the state of that moment. The fingerprint joins all three
 * settings, with x rounded to three decimals.
 */
const answers = {
  "project.get": () => ({
    projectSchemaVersion: 1,
    projectFingerprint: `practice-${figure.x.toFixed(3)}-${form.height.value}-${form.zoom.value}`,
    project: {
      version: 1,
      cameras: [{ id: "camera-1", height: Number(form.height.value), zoom: Number(form.zoom.value) }],
      figures: [{ id: "figure-1", x: figure.x }],
    },
  }),
  "export.frame": () => ({ dataUrl: canvas.toDataURL("image/png") }),
};

const tell = (message) => parent.postMessage(message, location.origin);

addEventListener("message", ({ source, data }) => {
  if (source !== parent || data?.type !== "fablyn:director-desk:request") return;
  const { requestId, action } = data.payload;
  const answer = answers[action];
  // An unknown action is answered too, so the asker can settle its requestId.
  const result = answer ? { ok: true, data: answer() } : { ok: false, error: { message: `不支持的操作：${action}` } };
  tell({ type: "fablyn:director-desk:response", payload: { requestId, ...result } });
});

canvas.addEventListener("pointerdown", ({ pointerId }) => canvas.setPointerCapture(pointerId));
canvas.addEventListener("pointermove", ({ pointerId, offsetX }) => {
  // Capture doubles as the sign of a drag. The browser releases it when the pointer goes up.
  if (!canvas.hasPointerCapture(pointerId)) return;
  // offsetX counts CSS pixels, hence clientWidth and not canvas.width. A captured pointer can
  // leave the canvas, so the result is clamped.
  figure.x = Math.min(1, Math.max(0, offsetX / canvas.clientWidth));
  draw();
});
form.addEventListener("input", draw);
draw();
// Comes last, when the listener is in place and a picture is there to export.
tell({ type: "fablyn:director-desk-ready" });
