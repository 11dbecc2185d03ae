// The one list of what features add to the stand-in gateway, each a `GatewayFeature`.

export { drama } from "./drama-replies.ts";
export { fieldSales } from "./field-sales-replies.ts";
export { imageToUi } from "./image-to-ui-replies.ts";
export { knowledge } from "./knowledge-gateway.ts";
export { media } from "./media/media-gateway.ts";
export { meetings } from "./meeting-replies.ts";
export { pictureWishes } from "./picture-replies.ts";
export { projects } from "./project-replies.ts";
export { video } from "./video-gateway.ts";
export { wecom } from "./wecom-replies.ts";
