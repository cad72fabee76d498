import { useEffect, useRef, useState } from 'react'
import { Badge, Button, ChevronDownIcon, classes, Menu, MenuItem, MonitorIcon, usePopup } from '../kit'
import { type PickerEntry, pickerStatus } from './status'
import { PCS } from './texts'

type Props = {
  pcs: readonly PickerEntry[]
  currentId: string
  currentName: string
  onPick: (entry: PickerEntry) => void
  /** The result of the last choice. The menu opens to show it. */
  note?: string
}

/** Shows the name of the PC on screen, and a menu with all PCs of the account. */
export const PcPicker = ({ pcs, currentId, currentName, onPick, note }: Props) => {
  const popup = usePopup('menu')
  const button = useRef<HTMLButtonElement>(null)
  const [picks, setPicks] = useState(0)

  // biome-ignore lint/correctness/useExhaustiveDependencies: a pick that repeats the note shows it again
  useEffect(() => {
    if (note && !popup.panel.current?.matches(':popover-open')) button.current?.click()
  }, [note, picks])

  const pick = (entry: PickerEntry) => {
    if (entry.pc.id === currentId) return
    setPicks(picks + 1)
    onPick(entry)
  }

  return (
    <>
      <Button
        {...popup.button}
        ref={button}
        variant="ghost"
        size="sm"
        aria-label={`${PCS.pick}: ${currentName}`}
        title={PCS.pick}
        className="min-w-0 shrink gap-1 pr-1.5"
      >
        <span className="truncate">{currentName}</span>
        <ChevronDownIcon size={14} className="shrink-0" />
      </Button>
      <Menu popup={popup} label={PCS.myPcs} className="w-[272px]">
        {pcs.map((entry) => (
          <PcItem
            key={entry.pc.id}
            entry={entry}
            current={entry.pc.id === currentId}
            onPick={() => pick(entry)}
          />
        ))}
        {note && <p className="mt-1 border-t px-2.5 pt-2 pb-1.5 text-xs text-warning">{note}</p>}
      </Menu>
      {/* A live region is not allowed inside a menu. */}
      <p aria-live="polite" className="sr-only">
        {note}
      </p>
    </>
  )
}

const PcItem = ({ entry, current, onPick }: { entry: PickerEntry; current: boolean; onPick: () => void }) => {
  const { name, is_default: main } = entry.pc
  const { text, reachable } = pickerStatus(entry, Date.now())
  return (
    <MenuItem
      aria-label={[name, ...(main ? [PCS.main] : []), text].join(' · ')}
      checked={current}
      onClick={onPick}
      icon={<MonitorIcon size={18} className={reachable ? 'text-foreground' : 'opacity-50'} />}
      note={
        <span className="flex items-center gap-1.5">
          <span
            className={classes(
              'size-1.5 shrink-0 rounded-full',
              reachable ? 'bg-success' : 'border border-muted-foreground',
            )}
          />
          {text}
        </span>
      }
    >
      <span className="flex items-center gap-1.5">
        <span className="truncate font-semibold">{name}</span>
        {main && <Badge tone="quiet">{PCS.main}</Badge>}
      </span>
    </MenuItem>
  )
}
