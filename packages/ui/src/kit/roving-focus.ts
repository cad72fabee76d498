// Makes a group of controls one Tab stop, within which the arrow keys, Home and End move. Give one of the two
// functions to the group's element as its `ref`. Text fields in the group keep their keys and their own Tab stops.

/** Up and Down move between rows (`li`, ".pill-row", or single controls), Left and Right between a row's controls. */
export const rovingList = (list: HTMLElement | null) =>
  makeRoving(list, '[aria-current="page"], [aria-selected="true"]', (key, from, controls) => {
    const rowOf = (control: HTMLElement) => {
      const row = control.closest('li, .pill-row')
      return row && list?.contains(row) ? row : control
    }
    const row = controls.filter((control) => rowOf(control) === rowOf(from))
    if (key === 'ArrowLeft' || key === 'ArrowRight')
      return row[row.indexOf(from) + (key === 'ArrowLeft' ? -1 : 1)]
    const rows = [...new Set(controls.map(rowOf))]
    const at = rows.indexOf(rowOf(from))
    const next = rows[{ ArrowUp: at - 1, ArrowDown: at + 1, Home: 0, End: rows.length - 1 }[key] ?? -1]
    return controls.find((control) => rowOf(control) === next)
  })

/** Left and Right move along a strip of tabs or tools, and wrap around at its ends. */
export const rovingStrip = (strip: HTMLElement | null) =>
  makeRoving(strip, '[aria-selected="true"], [aria-pressed="true"]', (key, from, controls) => {
    const at = controls.indexOf(from)
    const next = { ArrowLeft: at - 1, ArrowRight: at + 1, Home: 0, End: -1 }[key]
    return next === undefined ? undefined : controls.at(next % controls.length)
  })

type Move = (key: string, from: HTMLElement, controls: HTMLElement[]) => HTMLElement | undefined

const CONTROL = ':is(button, a[href], input[type="checkbox"]):not(:disabled, [inert] *)'

const makeRoving = (group: HTMLElement | null, chosen: string, move: Move) => {
  if (!group) return
  /** The control that has or last had the focus. If it is removed, the control at its place gets the focus. */
  let last: { control: HTMLElement; place: number; focused: boolean } | undefined

  // Menus, dialogs and nested groups handle their own keys.
  const controls = () =>
    [...group.querySelectorAll<HTMLElement>(CONTROL)].filter(
      (control) => control.closest('[data-roving], [popover], dialog') === group,
    )
  /** The Tab stop is the focused control, else the chosen one, else the last one used, else the first. */
  const updateTabStop = () => {
    const all = controls()
    if (last?.focused && !last.control.isConnected && document.activeElement === document.body) {
      const fallbackFocus = all[last.place] ?? all.at(-1)
      if (fallbackFocus) return fallbackFocus.focus()
    }
    const visited = all.find((control) => control === last?.control)
    const stop = (last?.focused && visited) || all.find((one) => one.matches(chosen)) || visited || all[0]
    for (const control of all) control.tabIndex = control === stop ? 0 : -1
  }
  const handleFocusIn = ({ target }: FocusEvent) => {
    const place = controls().indexOf(target as HTMLElement)
    if (place < 0) return
    last = { control: target as HTMLElement, place, focused: true }
    updateTabStop()
  }
  // Deferred, since a control that is being removed loses the focus while it is still in the page.
  const handleFocusOut = () =>
    queueMicrotask(() => {
      if (!last?.control.isConnected || last.control === document.activeElement) return
      last.focused = false
    })
  const keyDown = (event: KeyboardEvent) => {
    if (event.altKey || event.ctrlKey || event.metaKey) return
    const all = controls()
    const from = all.find((control) => control === event.target)
    const next = from && move(event.key, from, all)
    if (!next) return
    event.preventDefault()
    next.focus()
  }

  group.dataset.roving = ''
  updateTabStop()
  const changes = new MutationObserver(updateTabStop)
  changes.observe(group, {
    subtree: true,
    childList: true,
    attributeFilter: ['disabled', 'inert', 'aria-current', 'aria-selected', 'aria-pressed'],
  })
  const listening = new AbortController()
  group.addEventListener('focusin', handleFocusIn, { signal: listening.signal })
  group.addEventListener('focusout', handleFocusOut, { signal: listening.signal })
  group.addEventListener('keydown', keyDown, { signal: listening.signal })
  return () => {
    changes.disconnect()
    listening.abort()
  }
}
