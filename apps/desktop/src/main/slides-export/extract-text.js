// @ts-nocheck -- runs in a page; the process is compiled without the types of the DOM

/**
 * Runs in a drawn slide. Returns the text blocks that can become text boxes, and makes their text transparent in the
 * page. Text stays in the picture if a text box would look different, or if `cleanBlocks` would shorten or drop it.
 */
export function extractText(notes, limits) {
  const SKIPPED =
    /^(IMG|PICTURE|SCRIPT|STYLE|NOSCRIPT|TEMPLATE|SVG|CANVAS|TEXTAREA|INPUT|SELECT|BUTTON|IFRAME|OBJECT|VIDEO|AUDIO|MATH)$/i
  // The style of a span that hides text. The span creates no box and resets the slide's own styles, so the layout does
  // not change.
  const HIDDEN = [
    'all: unset',
    'display: contents',
    'color: transparent',
    '-webkit-text-fill-color: transparent',
    '-webkit-text-stroke-color: transparent',
    'text-shadow: none',
    'text-decoration-color: transparent',
  ]
    .map((rule) => `${rule} !important`)
    .join(';')

  const pixel = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })
  const colorOf = (text) => {
    pixel.clearRect(0, 0, 1, 1)
    pixel.fillStyle = 'transparent' // stays if `text` is not a valid colour
    pixel.fillStyle = text
    pixel.fillRect(0, 0, 1, 1)
    const [red, green, blue, alpha] = pixel.getImageData(0, 0, 1, 1).data
    return { hex: ((1 << 24) | (red << 16) | (green << 8) | blue).toString(16).slice(1), alpha: alpha / 255 }
  }

  const styleOf = (element) => getComputedStyle(element)
  const withAncestors = (element) => (element ? [element, ...withAncestors(element.parentElement)] : [])
  const isInline = (element) => ['inline', 'contents'].includes(styleOf(element).display)
  /** `checkVisibility` is false for "display: contents", even if the element's children are visible. */
  const isShown = (element) =>
    styleOf(element).display === 'contents' ||
    element.checkVisibility({ checkOpacity: true, checkVisibilityCSS: true })
  const isSkipped = (element) => SKIPPED.test(element.tagName) || element.matches(notes) || !isShown(element)
  const boxesOf = (node) => {
    const range = new Range()
    range.selectNodeContents(node)
    return [...(node instanceof Text ? range : node).getClientRects()].filter(
      (box) => box.width > 0 && box.height > 0,
    )
  }
  // A client rectangle has the height of the font, but a text box uses the line height.
  const lineBoxOf = ({ x, y, width, height }, style) => {
    const line = parseFloat(style.lineHeight) || height
    return new DOMRect(x, y + (height - line) / 2, width, line)
  }
  const canBeTextBox = (style) =>
    colorOf(style.webkitTextFillColor).alpha > 0 &&
    colorOf(style.color).alpha > 0 &&
    !style.backgroundClip.includes('text') &&
    !['super', 'sub'].includes(style.verticalAlign) &&
    !['pre', 'pre-wrap', 'pre-line', 'break-spaces'].includes(style.whiteSpace)
  // The element may be moved, but not rotated, skewed, scaled or set vertically.
  const isUpright = (element) =>
    styleOf(element).writingMode === 'horizontal-tb' &&
    withAncestors(element)
      .map(styleOf)
      .every(({ transform, rotate, scale }) => {
        const { a, b, c, d } = new DOMMatrix(transform)
        return (
          Math.hypot(a - 1, b, c, d - 1) < 0.001 &&
          ['none', '0deg'].includes(rotate) &&
          ['none', '1'].includes(scale)
        )
      })

  // Text that ends in "…" or is clipped by its box. It stays in the picture, since a text box would show it in full.
  const isCut = ({ x, y, w, h }, element) => {
    const slack = parseFloat(styleOf(element).fontSize) / 2
    return withAncestors(element)
      .slice(0, -2) // without "body" and "html"
      .some((one) => {
        const { overflowX, overflowY } = styleOf(one)
        const { left, top, right, bottom } = one.getBoundingClientRect()
        return (
          (overflowX !== 'visible' && (x < left - 1 || x + w > right + 1)) ||
          (overflowY !== 'visible' && (y < top - slack || y + h > bottom + slack))
        )
      })
  }

  // Whether another element covers the text. Such text stays in the picture, since a text box would lie on top.
  const isCovered = ({ x, y, w, h }, element) => {
    const found = document.elementsFromPoint(x + w / 2, y + h / 2)
    const own = found.findIndex((one) => one.contains(element) || element.contains(one))
    return found.slice(0, Math.max(0, own)).some((one) => colorOf(styleOf(one).backgroundColor).alpha === 1)
  }

  // Space beside the text, as in a badge. A text box would remove it.
  const spaceBeside = ({ paddingLeft, paddingRight, marginLeft, marginRight }) =>
    [paddingLeft, paddingRight, marginLeft, marginRight].reduce(
      (sum, room) => sum + (parseFloat(room) || 0),
      0,
    )

  const transformCase = (text, transform, before) => {
    if (transform === 'uppercase') return text.toUpperCase()
    if (transform === 'lowercase') return text.toLowerCase()
    if (transform !== 'capitalize') return text
    return text.replace(/(?<![\p{L}\p{N}'’])\p{L}/gu, (letter, at) =>
      at === 0 && /[\p{L}\p{N}]$/u.test(before) ? letter : letter.toUpperCase(),
    )
  }
  const runOf = (text, element, lines) => {
    const style = styleOf(element)
    const { hex, alpha } = colorOf(style.color)
    return {
      text,
      size: parseFloat(style.fontSize),
      bold: (Number(style.fontWeight) || 400) >= 600,
      italic: /italic|oblique/.test(style.fontStyle),
      underline: lines.includes('underline'),
      strike: lines.includes('line-through'),
      color: hex,
      alpha: withAncestors(element)
        .slice(0, -1)
        .reduce((fade, one) => fade * styleOf(one).opacity, alpha),
      font: style.fontFamily.split(',')[0].replace(/["']/g, '').trim(),
      letter: parseFloat(style.letterSpacing) || 0,
    }
  }

  /**
   * Collects the inline text of an element. `lined`: the elements that draw an underline or a strike-through. `mixed`:
   * a part of the text cannot be in a text box. `spaced`: a part has wide space beside it, as a badge has.
   */
  const collectRuns = (element, found, outerDecoration = '') => {
    const style = styleOf(element)
    const lines = outerDecoration + style.textDecorationLine
    if (/^(underline|line-through| )+$/.test(style.textDecorationLine)) found.lined.push(element)
    for (const node of element.childNodes) {
      if (node instanceof Text) {
        const text = node.data.replace(/\s+/g, ' ')
        const before = found.runs.at(-1)?.text ?? ''
        // The page collapses spaces, and shows none at the start of a line.
        const shown = /^$| $/.test(before) ? text.trimStart() : text
        if (!shown) continue
        const boxes = boxesOf(node)
        if (!canBeTextBox(style)) {
          found.mixed ||= Boolean(shown.trim()) && boxes.length > 0
          continue
        }
        found.boxes.push(...boxes.map((box) => lineBoxOf(box, style)))
        found.runs.push(runOf(transformCase(shown, style.textTransform, before), element, lines))
        if (shown.trim()) found.nodes.push(node)
      } else if (node instanceof HTMLBRElement) {
        found.runs.push({ text: '', br: true, size: parseFloat(style.fontSize) || 16, color: '000000' })
      } else if (node instanceof Element) {
        if (isInline(node) && !isSkipped(node)) {
          found.spaced ||= spaceBeside(styleOf(node)) > parseFloat(style.fontSize) / 2
          collectRuns(node, found, lines)
        } else if (styleOf(node).display.startsWith('inline') && isShown(node))
          found.mixed ||= boxesOf(node).length > 0
      }
    }
    return found
  }

  const isWithin = (value, min, max) => value >= min && value <= max
  const fits = ({ x, y, w, h, runs }) =>
    isWithin(x, -innerWidth, 2 * innerWidth) &&
    isWithin(w, 1, 2 * innerWidth) &&
    isWithin(y, -innerHeight, 2 * innerHeight) &&
    isWithin(h, 1, 2 * innerHeight) &&
    runs.length <= limits.runs &&
    runs.every(({ text, size }) => text.length <= limits.runChars && isWithin(size, ...limits.fontSizes))

  const blocks = []
  const hiddenNodes = []
  const hiddenLines = []
  /**
   * Adds the element's text as a text box. Skips text that a text box would show differently; it stays in the picture.
   */
  const addBlockOf = (element) => {
    const nothing = { boxes: [], runs: [], nodes: [], lined: [], mixed: false, spaced: false }
    const { boxes, runs, nodes, lined, mixed, spaced } = collectRuns(element, nothing)
    if (mixed || (spaced && nodes.length > 1) || boxes.length === 0 || nodes.length === 0) return
    if (!isUpright(element)) return
    // Skip text that continues in another column.
    if (boxes.some(({ bottom }, at) => bottom <= boxes[at - 1]?.top)) return
    runs.at(-1).text = runs.at(-1).text.trimEnd()
    const edge = (pick, side) => pick(...boxes.map((box) => box[side]))
    const [x, y] = [edge(Math.min, 'left'), edge(Math.min, 'top')]
    const { textAlign, lineHeight } = styleOf(element)
    const line = parseFloat(lineHeight) || null
    // In the page, larger text makes only its own line higher. In a text box all lines have the same height, and would
    // overlap.
    const isHigher =
      line !== null && runs.some(({ size }) => size > line) && boxes.some(({ height }) => height > line + 1)
    if (isHigher && edge(Math.max, 'top') > edge(Math.min, 'bottom') - 1) return
    const h = edge(Math.max, 'bottom') - y
    const align = { start: 'left', end: 'right' }[textAlign] ?? textAlign
    // Skip text with an indented first line: a text box cannot show it.
    if (/left|justify/.test(align) && boxes[0].left > x + 1) return
    const block = {
      x,
      y,
      w: edge(Math.max, 'right') - x,
      h,
      align,
      lineHeight: isHigher ? h : line,
      runs,
    }
    if (!fits(block) || isCut(block, element) || isCovered(block, element)) return
    blocks.push(block)
    hiddenNodes.push(...nodes)
    hiddenLines.push(...lined)
  }
  const walk = (element) => {
    if (blocks.length === limits.blocks || isSkipped(element)) return
    addBlockOf(element)
    for (const child of element.children) if (!isInline(child)) walk(child)
  }
  if (document.body) walk(document.body)

  // Also hide underlines and strikethroughs, which an element around the text draws.
  for (const { style } of hiddenLines) style.setProperty('text-decoration-color', 'transparent', 'important')
  for (const node of hiddenNodes) {
    const span = document.createElement('span')
    span.style.cssText = HIDDEN
    node.replaceWith(span)
    span.append(node)
  }
  return blocks
}
