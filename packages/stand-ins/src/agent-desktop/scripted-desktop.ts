// Simulated applications, windows and elements, in the format of the program that controls the desktop, and the effects
// of its commands.

interface Bounds {
  x: number
  y: number
  width: number
  height: number
}

interface ScriptedApp {
  name: string
  pid: number
  bundle_id?: string
}

interface ScriptedElement {
  role: string
  name?: string
  value?: string
  states?: string[]
  bounds?: Bounds
  children?: ScriptedElement[]
}

interface ScriptedWindow {
  id: string
  pid: number
  app_name: string
  title: string
  bounds?: Bounds
  visible?: boolean
  is_focused?: boolean
  /**
   * Only an explicit `false` makes the window unreadable. Without the field it can be read.
   */
  accessible?: boolean
  minimized?: boolean
  elements?: ScriptedElement[]
}

export type Args = Record<string, unknown>

/**
 * Rows start 40 apart and are 32 high, so they never overlap: row 2 spans y 220 to 252.
 */
const rowBounds = (index: number): Bounds => ({ x: 120, y: 140 + 40 * index, width: 200, height: 32 })

/**
 * Lists each element before its children, depth first. `find` depends on this order for its first
 * match.
 */
const withDescendants = (elements: ScriptedElement[] = []): ScriptedElement[] =>
  elements.flatMap((element) => [element, ...withDescendants(element.children)])

/** Starts with a notes application in front and a messenger with a password field. Tests can change both lists. */
export class ScriptedDesktop {
  apps: ScriptedApp[] = [
    { name: '메모', pid: 5_000_001, bundle_id: 'com.example.Notes' },
    { name: '메신저', pid: 5_000_002, bundle_id: 'com.example.Messenger' },
  ]
  windows: ScriptedWindow[] = [
    {
      id: 'w-1',
      pid: 5_000_001,
      app_name: '메모',
      title: '장보기',
      bounds: { x: 100, y: 100, width: 600, height: 400 },
      is_focused: true,
      elements: [
        { role: 'textfield', name: '내용', value: '', states: ['focused'], bounds: rowBounds(0) },
        { role: 'button', name: '저장', bounds: rowBounds(1) },
        { role: 'button', name: '삭제', bounds: rowBounds(2) },
      ],
    },
    {
      id: 'w-2',
      pid: 5_000_002,
      app_name: '메신저',
      title: '로그인',
      bounds: { x: 800, y: 100, width: 400, height: 600 },
      elements: [
        { role: 'textfield', name: '비밀번호', states: ['secure', 'focused'] },
        { role: 'menuitem', name: '붙여 넣기' },
      ],
    },
  ]
  clipboard = ''
  /**
   * Holds the elements themselves, not copies, so a value set through a ref shows up in later
   * snapshots. Entries are never removed: a ref from an old snapshot still works, even if its
   * element has left the window.
   */
  private readonly refs = new Map<string, ScriptedElement>()
  private snapshots = 0

  /**
   * Returns the `data` of the reply, or throws the error that the program would report. Commands that have no effect
   * here just succeed.
   */
  run(command: string, args: Args): unknown {
    switch (command) {
      case 'list_apps':
        return { apps: this.apps }
      case 'list_windows':
        // Leaves out the elements, so this list has no refs. Those come from `snapshot` and
        // `find`.
        return this.windows.map(({ elements, ...window }) => window)
      case 'snapshot':
        return this.observe(args, (window, node) => ({
          tree: node({
            role: 'window',
            name: window.title,
            bounds: window.bounds,
            children: window.elements,
          }),
        }))
      case 'find':
        return this.observe(args, (window, node) => {
          // The name needs to match only in part, but with the same case. `states` may be one text
          // or a list, and an element must have them all: `secure` with `focused` fits the
          // password field, but not the notes field, which is only focused.
          const matches = withDescendants(window.elements)
            .filter(({ name = '' }) => name.includes(String(args.name ?? '')))
            .filter(({ states }) =>
              [args.states ?? []].flat().every((state) => states?.includes(String(state))),
            )
            .map(node)
          // With `first`, no match gives null rather than an error. All matches have received refs
          // by now, and so have their descendants. A descendant that matches too gets a second
          // ref.
          return args.first ? { match: matches[0] ?? null } : { matches }
        })
      case 'get':
        return { value: this.findElement(args).value }
      // Changes nothing, but still throws for an unknown ref.
      case 'click':
        return { clicked: this.findElement(args).name }
      case 'type':
      case 'set_value':
        // Both commands replace the whole value, so `type` does not append to it.
        this.findElement(args).value = String(args.text ?? args.value)
        return {}
      case 'focus_window': {
        const front = this.findWindow(args)
        // Takes the focus from the other windows, so that later commands without a target find
        // this one.
        for (const window of this.windows) window.is_focused = window === front
        return {}
      }
      case 'move_window':
        return Object.assign(this.findWindow(args).bounds ?? {}, { x: args.x, y: args.y })
      case 'resize_window':
        return Object.assign(this.findWindow(args).bounds ?? {}, { width: args.width, height: args.height })
      case 'clipboard_get':
        return { text: this.clipboard }
      case 'clipboard_set':
        this.clipboard = String(args.text)
        return {}
      // Dashes become underscores, so `focus-window` runs as `focus_window`. The steps run in
      // order. The first one that throws ends the batch without results, but the effects of
      // earlier steps remain.
      case 'batch': {
        const steps: { command: string; args?: Args }[] = JSON.parse(String(args.commands_json))
        const run = (step: (typeof steps)[number]) =>
          this.run(step.command.replaceAll('-', '_'), step.args ?? {})
        return { results: steps.map((step) => ({ ok: true, data: run(step) })) }
      }
      default:
        return {}
    }
  }

  /** Takes a new snapshot of a window. `node` assigns refs to an element and its descendants. */
  private observe(
    args: Args,
    read: (window: ScriptedWindow, node: (element: ScriptedElement) => object) => object,
  ) {
    const window = this.findWindow(args)
    if (window.accessible === false) throw new Error('The window cannot be read')
    // Counted only once the window is found and readable, so a failed command uses up no number.
    const id = `s${++this.snapshots}`
    let count = 0
    const node = (element: ScriptedElement): object => {
      const ref = `@${id}:e${++count}`
      this.refs.set(ref, element)
      // `children` must follow the spread, so that nodes with refs replace the raw child elements.
      return { ref_id: ref, ...element, children: element.children?.map(node) }
    }
    return { snapshot_id: id, app: window.app_name, window: { id: window.id }, ...read(window, node) }
  }

  /**
   * An id outranks a title, and a title outranks an app; whatever ranks lower is ignored. A title
   * may match in part, an app name must be equal. Without any of them the focused window is taken.
   * The title `로그` with the app `메모` therefore finds `w-2`, the messenger.
   */
  private findWindow({ window_id: id, app, title }: Args): ScriptedWindow {
    const found = this.windows.find((window) => {
      if (id) return window.id === id
      if (title) return window.title.includes(String(title))
      return app ? window.app_name === app : window.is_focused
    })
    if (!found) throw new Error('No such window')
    return found
  }

  /**
   * A missing ref is looked up as the text `undefined`, which is no key, so it throws as well.
   */
  private findElement({ ref_id: ref }: Args): ScriptedElement {
    const found = this.refs.get(String(ref))
    if (!found) throw new Error('No such element')
    return found
  }
}
