/*
 * Supplies sample content for drama pages: an empty handler, two image templates and a list of
 * three shots. Pictures are named without folder prefix or extension, and `picture` turns the name
 * into an address.
 */
import { html } from "lit-html";
import { picture } from "../studio/pictures.ts";
import type { Say } from "./main.ts";

export const nothingToDo = () => {};
export const image = (name: string) => html`<img src=${picture(name)} alt="" />`;
export const thumb = (name: string) => html`<img class="drama-thumb" src=${picture(name)} alt="" />`;

/**
 * Taking `say` as an argument leaves the language to the caller. Here `picture` holds a bare name,
 * which `image` or `thumb` can resolve.
 */
export const shots = (say: Say) => [
  {
    picture: "cases/lighthouse-dusk",
    text: say(
      "清晨，守灯人推开旧木门，海风吹动桌上的信纸。镜头缓慢推近。",
      "Dawn. The keeper opens the old door, and the wind moves a letter on the table. A slow push in.",
    ),
  },
  {
    picture: "cases/neon-city",
    text: say(
      "他在雨夜的城里寻找写信的人，霓虹映在水洼中。",
      "At night, in the rain, he looks for the one who wrote it. Neon lies in the puddles.",
    ),
  },
  {
    picture: "cases/pears-in-oil",
    text: say(
      "两人坐在窗边，桌上是她带来的梨。光落在手上。",
      "They sit by the window with the pears that she brought. The light falls on their hands.",
    ),
  },
];
