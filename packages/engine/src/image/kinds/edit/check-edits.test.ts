/*
 * Tests the parameter checks of the kinds in `EDIT_KINDS` without running any of them. A table
 * pairs each node with null or with a piece of the fault that it must cause, and the longer texts
 * stand above it as constants. Two further tests cover models that cannot edit and the agreement
 * between the kinds and their lines of documentation.
 */
import type { FlowNode } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import type { ModelAdapter } from '../../flow/model-adapter'
import { EDIT_KIND_DOCS } from './edit-kind-docs'
import { EDIT_KINDS } from './edit-kinds'

/**
 * The parameter `n` of the first model lets inpaint accept `n: 4`, and it is the one name listed
 * as allowed when inpaint gets an unknown parameter.
 */
const models = [
  { id: 'test/edit', edits: true, params: { n: { type: 'int', min: 1, max: 4, default: 1 } } },
  { id: 'test/draw', edits: false, params: {} },
] as unknown as ModelAdapter[]

type Kind = keyof typeof EDIT_KINDS

/**
 * The order counts as well, since the row with `colour` expects this list in the message exactly
 * as it stands here.
 */
const TEXT =
  'text, font, bold, size, color, x, y, align, valign, max_width, line_height, outline, outline_width, box, box_padding, opacity'
const FONT = 'font must be "sans", "serif" or a .ttf/.otf/.ttc file in this conversation\'s folder'
const SIZE = 'width and height (1–8192) go together: a plain canvas of that size when there is no base'
const EXTENT = 'say how far to extend: aspect ("16:9") or left/right/top/bottom (shares, e.g. 0.25)'
const SIDES = 'left, right, top, bottom are shares of the picture to add (0–2)'
/**
 * The centre of the picture as [x, y] shares. Repeating it is enough to reach a point count, as
 * equal points are not refused: three of them take a polygon past that check to the fault about
 * its width.
 */
const dot = [0.5, 0.5]

// Several rows have two faults and so pin which one is reported first. With `left: 3` and aspect
// "x" it is the range of the sides, and with source "color" and tolerance 999 it is the missing
// color.
test.each<[Kind, FlowNode['params'], string | null]>([
  ['text', { text: '자막', font: '', x: -1, outline: '#fff' }, null],
  ['text', { text: '자막', font: 'fonts/My.TTC' }, null],
  ['text', { text: '자막', colour: 1 }, `unknown param "colour" (allowed: ${TEXT})`],
  ['text', { text: ' \n', size: 9 }, 'params.text is required'],
  ['text', { text: '가'.repeat(2001) }, 'text is too long (2000)'],
  ['text', { text: 'a', font: 'Arial' }, FONT],
  ['text', { text: 'a', size: 0.001, x: 9 }, 'size must be a number 0.005–1'],
  ['text', { text: 'a', x: 2.1 }, 'x must be a number -1–2'],
  ['text', { text: 'a', align: 'middle' }, 'align must be one of left, center, right'],

  ['composite', { width: 8192, height: 1, background: '#fff8', layer8: {} }, 'background'],
  ['composite', { width: 100 }, SIZE],
  ['composite', { width: 100, height: 8193 }, SIZE],
  ['composite', { layer9: {} }, 'unknown param "layer9"'],
  ['composite', { layer1: [] }, 'layer1 must be an object { x, y, scale, opacity }'],
  ['composite', { layer2: { z: 1 } }, 'layer2: unknown param "z" (allowed: x, y, scale, opacity)'],
  [
    'composite',
    { layer2: { y: 3 } },
    "layer2.y (the layer's centre, a share of the canvas height) must be −1–2",
  ],
  [
    'composite',
    { layer1: {}, layer2: { scale: 0 } },
    "layer2.scale (the layer's width as a share of the canvas width) must be 0.01–4",
  ],
  ['composite', { layer2: { opacity: '1' } }, 'layer2.opacity must be 0–1'],

  ['mask', { shapes: [{ type: 'stroke', points: [dot], width: 0.1, erase: true }] }, null],
  ['mask', { source: 'edges' }, 'source must be one of shapes, background, subject, color, alpha'],
  ['mask', { shapes: Array(301).fill({}) }, 'shapes must be an array of at most 300'],
  ['mask', { shapes: [null] }, 'shapes[0] must be an object'],
  ['mask', { source: 'alpha', shapes: [{ erase: 1 }] }, 'shapes[0].erase must be true or false'],
  ['mask', { shapes: [{ type: 'rect', r: 1 }] }, 'shapes[0]: unknown param "r" (allowed: type, x, y, w, h'],
  ['mask', { shapes: [{ type: 'ellipse', x: 0, y: 0, w: 4, h: 1 }] }, 'shapes[0]: x, y, w, h are shares'],
  ['mask', { shapes: [{ type: 'polygon', points: [dot, dot] }] }, 'shapes[0].points must be 3–4000 [x, y]'],
  ['mask', { shapes: [{ type: 'stroke', points: [[0.5, 3]] }] }, 'shapes[0].points must be 1–4000 [x, y]'],
  ['mask', { shapes: [{ type: 'polygon', points: [dot, dot, dot], width: 1 }] }, 'a polygon takes no width'],
  ['mask', { shapes: [{ type: 'stroke', points: [dot] }] }, 'shapes[0].width (the brush, as a share'],
  ['mask', { shapes: [{ type: 'line' }] }, 'shapes[0].type must be rect, ellipse, polygon or stroke'],
  ['mask', { source: 'color', tolerance: 999 }, 'source "color" needs color ("#00ff00")'],
  ['mask', { tolerance: 256 }, 'tolerance must be an integer 0–255'],
  ['mask', { grow: -101 }, 'grow must be an integer -100–100'],
  ['cutout', { invert: 1 }, 'invert must be true or false'],

  ['inpaint', { prompt: 'x', feather: 200, n: 4 }, null],
  ['inpaint', { left: 1 }, 'unknown param "left" (allowed: n)'],
  ['inpaint', { feather: 1.5 }, 'feather must be an integer 0–200'],
  ['outpaint', { aspect: '16:9' }, null],
  ['outpaint', { left: 0, top: 0.25 }, null],
  ['outpaint', { left: 3, aspect: 'x' }, SIDES],
  ['outpaint', { aspect: '16:00' }, 'aspect must look like "16:9"'],
  ['outpaint', { aspect: '16:9', left: 0 }, 'give aspect or left/right/top/bottom, not both'],
  ['outpaint', { left: 0 }, EXTENT],
  ['remove_bg', { prompt: 'x' }, null],
  ['remove_bg', { n: 1 }, 'remove_bg makes one image per input: no n'],
  ['remove_bg', { feather: 1 }, 'unknown param "feather"'],
])('%s %j', (kind, params, fault) => {
  // The model can edit in every row, so the kinds that need one get past that check and the
  // expected faults come from the parameters alone.
  const node: FlowNode = { id: 'n', kind, where: 'local', model: 'test/edit', params }
  const found = EDIT_KINDS[kind].check(node, models)
  // A piece of the message is enough for a fault, which lets the rows shorten long texts. Null
  // needs its own branch because `toContain` works on strings and lists.
  if (fault === null) expect(found).toBeNull()
  else expect(found).toContain(fault)
})

test('the paid kinds need a model that edits', () => {
  for (const kind of ['inpaint', 'outpaint', 'remove_bg'] as const) {
    // The node has neither a prompt nor an extent for outpaint, yet the fault must be the one
    // about the model.
    const node: FlowNode = { id: 'n', kind, where: 'cloud', model: 'test/draw', params: {} }
    expect(EDIT_KINDS[kind].check(node, models)).toContain('test/draw cannot edit images')
  }
})

test('each kind has its line for agents', () => {
  // `toEqual` compares arrays in order, so the docs must list the same kinds in the same order as
  // `EDIT_KINDS`.
  expect(Object.keys(EDIT_KIND_DOCS)).toEqual(Object.keys(EDIT_KINDS))
  for (const [kind, line] of Object.entries(EDIT_KIND_DOCS)) {
    const { paid } = EDIT_KINDS[kind as Kind]
    // Ties the price stated in each line to the kind's `paid` flag: inpaint must start with
    // "inpaint (paid, model with edits". The last class accepts both "(free;" and "(free," as in
    // the line for upscale.
    expect(line).toMatch(new RegExp(`^${kind} \\(${paid ? 'paid, model with edits' : 'free'}[;,]`))
  }
})
