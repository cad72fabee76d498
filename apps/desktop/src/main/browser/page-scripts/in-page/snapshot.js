// @ts-nocheck -- runs in a page; the process is compiled without the types of the DOM
// biome-ignore-all lint/performance/useDomNodeTextContent: only the text that is rendered counts

/**
 * Numbers the elements that an agent can use, from `start` + 1, and reads the page's text. `member` reads an element's
 * property even if a form field of the same name hides it.
 */
export function readSnapshot(start, cutText, findAll, readText, member) {
  const MAX_REF = 300
  const ROLES =
    'button link tab menuitem menuitemcheckbox menuitemradio option checkbox radio switch combobox textbox searchbox'
  const CANDIDATES = [
    'a[href], button, input, textarea, select, summary, [contenteditable="true"]',
    ...ROLES.split(' ').map((role) => `[role="${role}"]`),
  ].join()
  const REGION_ROLES =
    'navigation main complementary banner contentinfo form search dialog alertdialog region menu menubar tablist toolbar listbox tree grid'.split(
      ' ',
    )
  const REGION_TAGS = new Map(
    Object.entries({
      nav: 'navigation',
      main: 'main',
      aside: 'complementary',
      header: 'header',
      footer: 'footer',
      form: 'form',
      dialog: 'dialog',
      fieldset: 'group',
    }),
  )
  const NAMED_BY_HEADING = ['dialog', 'alertdialog', 'form', 'group', 'region']

  const shorten = (text, max) => cutText(text.trim().replace(/\s+/g, ' '), max)
  // For an element that is not rendered, `innerText` returns its source text, even that of a script.
  const renderedText = (element) =>
    element && member(element, 'getClientRects')().length ? (member(element, 'innerText') ?? '').trim() : ''
  const attribute = (element, name) => member(element, 'getAttribute')(name)?.trim() ?? ''
  const rootOf = (element) => member(element, 'getRootNode')()
  const parentOf = (element) => member(element, 'parentElement') ?? rootOf(element).host
  const labelsOf = (element) => [...(member(element, 'labels') ?? [])]

  const ariaName = (element) =>
    attribute(element, 'aria-label') ||
    attribute(element, 'aria-labelledby')
      .split(/\s+/)
      .map((id) => id && rootOf(element).getElementById(id))
      .map((label) => (label ? renderedText(label) || attribute(label, 'aria-label') : ''))
      .join(' ')
      .trim()

  const buttonValue = (element) =>
    element.localName === 'input' &&
    ['submit', 'button', 'reset'].includes(element.type) &&
    !element.hasAttribute('data-pmx-secret')
      ? element.value.trim()
      : ''

  const pictureName = (element) =>
    [element, ...member(element, 'querySelectorAll')('[alt], [aria-label], svg title')]
      .map(
        (part) =>
          attribute(part, 'alt') ||
          attribute(part, 'aria-label') ||
          (part.localName === 'title' && part.textContent),
      )
      .filter(Boolean)
      .join(' ')
      .trim()

  const nameOf = (element) =>
    ariaName(element) ||
    renderedText(element) ||
    buttonValue(element) ||
    labelsOf(element).map(renderedText).join(' ').trim() ||
    attribute(element, 'placeholder') ||
    attribute(element, 'title') ||
    pictureName(element) ||
    attribute(element, 'href') ||
    attribute(element, 'name')

  const describeRole = (element) =>
    attribute(element, 'role') ||
    [member(element, 'localName'), member(element, 'type')].filter(Boolean).join(':')

  const regionKind = (element) => {
    const role = attribute(element, 'role')
    if (role) return REGION_ROLES.includes(role) ? role : ''
    const tag = member(element, 'localName')
    if (tag === 'section' && element.matches('[aria-label], [aria-labelledby]')) return 'region'
    return REGION_TAGS.get(tag) ?? ''
  }

  const regionName = (element) => {
    const kind = regionKind(element)
    if (!kind) return ''
    const heading = () =>
      NAMED_BY_HEADING.includes(kind)
        ? renderedText(member(element, 'querySelector')('h1, h2, h3, h4, h5, h6, legend'))
        : ''
    const name = shorten(ariaName(element) || heading(), 40)
    return name ? `${kind} "${name}"` : kind
  }

  const regions = new Map()
  const pathOf = (element) => {
    const names = []
    for (let above = parentOf(element); above && names.length < 3; above = parentOf(above)) {
      if (!regions.has(above)) regions.set(above, regionName(above))
      if (regions.get(above)) names.unshift(regions.get(above))
    }
    return names.join(' > ')
  }

  const checkedState = (element) => {
    if (element.localName === 'input' && ['checkbox', 'radio'].includes(element.type)) {
      if (element.indeterminate) return 'mixed'
      return element.checked ? 'checked' : 'unchecked'
    }
    const ariaChecked = attribute(element, 'aria-checked')
    if (ariaChecked === 'true') return 'checked'
    return ariaChecked === 'mixed' ? ariaChecked : ariaChecked && 'unchecked'
  }

  const statesOf = (element) => {
    const aria = (name, value = 'true') => attribute(element, `aria-${name}`) === value
    const states = [
      (member(element, 'disabled') || aria('disabled')) && 'disabled',
      checkedState(element),
      aria('expanded') && 'expanded',
      aria('expanded', 'false') && 'collapsed',
      aria('selected') && 'selected',
      aria('pressed') && 'pressed',
      (member(element, 'required') || aria('required')) && 'required',
    ].filter(Boolean)
    return states.length > 0 ? ` (${states.join(', ')})` : ''
  }

  const isVisible = (element) => {
    const { width, height } = member(element, 'getBoundingClientRect')()
    if (width < 1 || height < 1) return false
    const { visibility, display } = getComputedStyle(element)
    return visibility !== 'hidden' && display !== 'none'
  }

  /** The element, or for a hidden checkbox its label: many pages draw their own checkbox there. */
  const placeOf = (element) => {
    const labels = ['checkbox', 'radio'].includes(element.type) ? labelsOf(element) : []
    return [element, ...labels].find(isVisible)
  }

  const numbered = []
  const lines = []
  let lastPath = ''
  let indent = ''
  for (const element of findAll(CANDIDATES)) {
    if (start + numbered.length >= MAX_REF) break
    const visiblePart = placeOf(element)
    if (!visiblePart || numbered.includes(visiblePart)) continue
    const ref = start + numbered.push(visiblePart)
    const path = pathOf(element)
    if (path !== lastPath) {
      lines.push(`${path || '(page)'}:`)
      lastPath = path
      indent = '  '
    }
    lines.push(
      `${indent}[${ref}] ${describeRole(element)} "${shorten(nameOf(element), 80)}"${statesOf(element)}`,
    )
  }
  const text = readText(findAll, member).replace(/\n{3,}/g, '\n\n')
  // Written after all measurements: a change between two of them can force a new layout.
  for (const [index, element] of numbered.entries())
    member(element, 'setAttribute')('data-pmx-ref', start + index + 1)

  return {
    title: document.title,
    url: location.href,
    origin: self.origin,
    elements: lines.join('\n'),
    text,
    count: start + numbered.length,
  }
}

/** `member` finds an element's method even if a form field of the same name hides it. */
export function removeRefs(findAll, member) {
  for (const element of findAll('[data-pmx-ref]')) member(element, 'removeAttribute')('data-pmx-ref')
}

/** All text that a screenshot of the document could show, to be searched for secret keys. */
export function readKeyText(findAll, readText, member) {
  const fields = findAll('input, textarea').filter(({ type }) => type !== 'password' && type !== 'hidden')
  return [readText(findAll, member), ...fields.map(({ value }) => value)].join('\n')
}
