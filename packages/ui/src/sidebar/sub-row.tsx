import type { ReactNode } from 'react'
import { tooltip } from '../kit'
import { Row, RowMain } from './row'

type Props = {
  title: string
  /** The tooltip of the title. */
  hint?: string
  current: boolean
  onOpen: () => void
  children?: ReactNode
}

/** A row for something that belongs to the conversation above it. */
export const SubRow = ({ title, hint = title, current, onOpen, children }: Props) => (
  <Row>
    <RowMain current={current} {...tooltip(hint, 'right')} onClick={onOpen} className="pl-12">
      <span className="flex-1 truncate">{title}</span>
      {children}
    </RowMain>
  </Row>
)
