import type { EDIT_KINDS } from './edit-kinds'

/** One line for each kind, for the agents' list of kinds. */
export const EDIT_KIND_DOCS: Record<keyof typeof EDIT_KINDS, string> = {
  mask: 'mask (free; port image → mask, one per image) {source shapes|background|subject|color|alpha (default shapes), shapes [{type rect|ellipse, x, y, w, h} | {type polygon, points [[x, y], …]} | {type stroke, points, width (share of the shorter side)}, each with erase? true], color "#00ff00", tolerance 0–255 (also for background and subject), grow ±px, feather px, invert} — places are shares of the image; background is the plain area joined to the edges, subject the rest. White = selected.',
  cutout:
    'cutout (free; ports image, mask → image) {invert} — the image with the mask as its transparency. To remove a plain backdrop for free: a mask with source "subject" into a cutout.',
  inpaint:
    "inpaint (paid, model with edits; ports image (one), mask (one; white = repaint), prompt → image) {prompt, feather px, n and the model's params} — only the masked area changes, the rest keeps the input's pixels.",
  outpaint:
    'outpaint (paid, model with edits; ports image (one), prompt (optional) → image) {aspect "16:9" | left, right, top, bottom (shares to add, e.g. 0.25), prompt, feather, model params} — extends the picture outward; the input picture stays exact.',
  remove_bg:
    'remove_bg (paid, model with edits; port image → image with transparency) {prompt (e.g. "keep the shadow"), the model\'s params except n} — OpenAI models cut out to transparency, Google models go through a green screen. For a plain backdrop the free mask with source "subject" into a cutout is enough.',
  composite:
    'composite (free; ports base (or {width, height, background} for a plain canvas), layer1 … layer8 → image) {layer1 … layer8: {x, y (the centre), scale (width share of the canvas; default fits inside), opacity}} — layers are drawn in port order over the base. Several images on a port give that many results; each port brings one or the same number.',
  text: 'text (free; port image → image) {text (line breaks, Korean fine), x, y (the anchor, default 0.5, 0.5), align left|center|right, valign top|middle|bottom, size (share of the height, default 0.08), color "#ffffff", font sans|serif|a font file in this folder, bold, max_width (share of the width, default 0.9; wraps), line_height (1.25), outline "#000000", outline_width (share of the size), box "#00000080" (a band behind), box_padding, opacity}.',
  adjust: 'adjust (free; port image → image) {brightness −1…1, contrast −1…1, saturation −1…1, gamma 0.2–5}.',
  upscale:
    'upscale (free, Lanczos on this PC; port image → image) {factor 1–4 (default 2) | width px, sharpen 0–1}. For an AI upscale that adds detail use generate with the image and a bigger size.',
}
