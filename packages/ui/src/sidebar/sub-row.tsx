import type { SessionView } from '@pelmoria/contract'
import type { ReactNode } from 'react'
import { Row, RowMain } from './row'

type Props = { session: SessionView; current: boolean; onOpen: () => void; children: ReactNode }

/** A conversation that stands below the one to which it belongs. */
export const SubRow = ({ session: { title }, current, onOpen, children }: Props) => (
  <Row>
    <RowMain current={current} title={title} onClick={onOpen} className="pl-12">
      <span className="flex-1 truncate">{title}</span>
      {children}
    </RowMain>
  </Row>
)
