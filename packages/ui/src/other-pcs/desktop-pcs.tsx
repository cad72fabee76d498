import type { DesktopShell, EngineClient } from '@pelmoria/contract'
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react'
import { App } from '../app/app'
import { lazyComponent, usePageStore } from '../kit'
import type { RoomsApi } from '../rooms'
import { type OtherPcsApi, otherPcsApi } from './api'
import { InFront } from './in-front'
import { entriesOf, PcSwitch } from './pc-switch'

const PcPicker = lazyComponent(async () => (await import('./pc-picker')).PcPicker)
const PairDialog = lazyComponent(async () => (await import('./pair-dialog')).PairDialog)
const OtherPc = lazyComponent(async () => (await import('./other-pc')).OtherPc)

type Props = { client: EngineClient; shell?: DesktopShell; rooms?: RoomsApi }

/** The main window: this PC's screen, or that of another PC of the account. */
export const DesktopPcs = (props: Props) => {
  const bridge = props.shell?.otherPcs
  const api = useMemo(() => bridge && otherPcsApi(bridge), [bridge])
  return api ? <WithOtherPcs {...props} api={api} /> : <App {...props} />
}

/** The screens of this PC and of the other PCs that were opened. All stay mounted, but only one is visible. */
const WithOtherPcs = ({ api, ...own }: Props & { api: OtherPcsApi }) => {
  const [pcs] = useState(() => new PcSwitch(api))
  useEffect(() => pcs.start(own.client), [pcs, own.client])
  const { list, shown, openedIds, states, sheet, note } = usePageStore(pcs)
  const entries = entriesOf(list)

  /** The PC picker for the screen of the PC with this id; by default for this PC's own screen. */
  const pickerFor = (id?: string) => {
    const current = entries.find(({ pc, self }) => (id ? pc.id === id : self))?.pc
    return (
      current && (
        <PcPicker
          pcs={entries}
          currentId={current.id}
          currentName={current.name}
          onPick={pcs.pick}
          note={id === shown ? note : undefined}
        />
      )
    )
  }

  return (
    <>
      <Layer hidden={shown !== undefined}>
        <App {...own} pcPicker={pickerFor()} away={{ on: shown !== undefined, onFront: pcs.showThisPc }} />
      </Layer>
      {entries
        .filter(({ pc }) => openedIds.includes(pc.id))
        .map((entry) => (
          <Layer key={entry.pc.id} hidden={shown !== entry.pc.id}>
            <OtherPc
              api={api}
              rooms={own.rooms}
              row={entry.pc}
              state={states[entry.pc.id]}
              picker={pickerFor(entry.pc.id)}
              away={{ on: shown !== entry.pc.id, onFront: () => pcs.pick(entry) }}
              onBack={pcs.showThisPc}
              onRepair={() => pcs.pairAgain(entry.pc)}
              onUnpair={() => pcs.unpair(entry.pc.id)}
            />
          </Layer>
        ))}
      {sheet && <PairDialog sheet={sheet} onRetry={() => pcs.pair(sheet.pc)} onCancel={pcs.cancelPair} />}
    </>
  )
}

/** One PC's screen. It stays mounted while hidden, so that it keeps its state. */
const Layer = ({ hidden, children }: { hidden: boolean; children: ReactNode }) => {
  const layer = useRef<HTMLDivElement>(null)
  // A modal dialog on a hidden screen would block the visible one.
  useEffect(() => {
    if (hidden) for (const dialog of layer.current?.querySelectorAll('dialog') ?? []) dialog.close()
  }, [hidden])
  return (
    <div ref={layer} hidden={hidden}>
      <InFront value={!hidden}>{children}</InFront>
    </div>
  )
}
