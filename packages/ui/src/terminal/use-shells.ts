import { type EngineClient, MAX_SHELLS } from '@pelmoria/contract'
import { useEffect, useRef, useState } from 'react'
import { isFieldRequested } from '../kit'
import { attach } from './attach'
import { useTerminalRan } from './use-terminal-ran'

const ALL_SLOTS = Array.from({ length: MAX_SHELLS }, (_, slot) => slot)

/** The shells of a terminal tab. The active one is attached to the element `screen`. */
export const useShells = (client: EngineClient, sessionKey: string) => {
  const screen = useRef<HTMLDivElement>(null)
  const [slots, setSlots] = useState([0])
  const [slot, show] = useState(0)
  const [cwd, setCwd] = useState<string>()
  const [exited, setExited] = useState(false)
  const [generation, setGeneration] = useState(0)
  const [selectedText, setSelectedText] = useState('')
  /** The id of each slot's shell. Shells that have ended are removed. */
  const [ids] = useState(() => new Map<number, string>())

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new generation attaches afresh
  useEffect(() => {
    if (!screen.current) return
    setExited(false)
    const onExit = () => {
      ids.delete(slot)
      setExited(true)
    }
    return attach(screen.current, {
      client,
      sessionKey,
      slot,
      onOpened(terminal) {
        ids.set(slot, terminal.id)
        setCwd(terminal.cwd)
        if (terminal.exited) onExit()
      },
      onExit,
      onPicked: setSelectedText,
    })
  }, [client, sessionKey, slot, generation, ids])

  const attachAfresh = () => setGeneration((now) => now + 1)
  useTerminalRan(client, sessionKey, () => {
    // If the main shell had ended, the input of the agent or the run button has started a new one.
    if (slot === 0) return exited && attachAfresh()
    // Do not switch shells while the person types into another one.
    if (!isFieldRequested() && screen.current?.contains(document.activeElement)) return
    if (!slots.includes(0)) setSlots([...slots, 0])
    show(0)
  })

  const kill = (which: number) => {
    const id = ids.get(which)
    ids.delete(which)
    if (id) client.call('terminal.kill', { id }).catch(() => {}) // it ends with its conversation at the latest
  }
  const free = ALL_SLOTS.find((one) => !slots.includes(one))

  return {
    screen,
    slots,
    slot,
    cwd,
    exited,
    selectedText,
    show,
    canAdd: free !== undefined,
    add() {
      if (free === undefined) return
      setSlots([...slots, free])
      show(free)
    },
    close(which: number) {
      kill(which)
      const rest = slots.filter((one) => one !== which)
      setSlots(rest)
      if (which === slot) show(rest[0] ?? 0)
    },
    /** Focuses the active shell. A newly opened shell focuses itself. */
    focus: () => screen.current?.querySelector('textarea')?.focus(),
    restart() {
      kill(slot)
      attachAfresh()
    },
  }
}

export type Shells = ReturnType<typeof useShells>
