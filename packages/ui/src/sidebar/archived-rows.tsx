import type { SessionView } from '@pelmoria/contract'
import { useState } from 'react'
import { tooltip } from '../kit'
import { UI } from '../texts'
import { FoldRow } from './fold-row'
import { SubRow } from './sub-row'

type Props = { list: readonly SessionView[]; onOpen: (session: SessionView) => void }

/** The conversations that were put away, behind one line. */
export const ArchivedRows = ({ list, onOpen }: Props) => {
  const [open, setOpen] = useState(false)
  return (
    <>
      <FoldRow
        open={open}
        {...tooltip(UI.archivedRowTitle, 'right')}
        onClick={() => setOpen(!open)}
        className="pl-3"
      >
        {UI.archivedRow(list.length)}
      </FoldRow>
      {open &&
        list.map((session) => (
          <SubRow key={session.key} title={session.title} current={false} onOpen={() => onOpen(session)} />
        ))}
    </>
  )
}
