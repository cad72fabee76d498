import type { ReactNode } from 'react'
import { Badge, rovingList } from '../kit'
import type { ScreenProps } from '../routes/screen'
import type { ScreenCell } from '../routes/screen-cell'

export type CellsProps = Pick<ScreenProps, 'client' | 'shell' | 'route' | 'onRoute'> & {
  cells: readonly ScreenCell[]
}

type Waiting = ReturnType<NonNullable<ScreenCell['useWaiting']>>

type OfferedProps = Pick<ScreenProps, 'client' | 'shell'> & {
  cell: ScreenCell
  /** Gets the number of waiting things and its label, if anything on the screen waits for the person. */
  children: (waiting?: Waiting) => ReactNode
}

/** Renders its children while the cell's screen is available. */
export const IfOffered = (props: OfferedProps) => {
  const { useOffered } = props.cell
  return useOffered(props) ? <WithWaiting {...props} /> : null
}

const useNothingWaiting = (): Waiting => ({ count: 0, label: '' })

const WithWaiting = ({ cell, client, children }: OfferedProps) => {
  const useWaiting = cell.useWaiting ?? useNothingWaiting
  const waiting = useWaiting(client)
  return children(waiting.count > 0 ? waiting : undefined)
}

/** The buttons that open the other screens, two in a row. */
export const ScreenCells = ({ cells, client, shell, route, onRoute }: CellsProps) => (
  <div ref={rovingList} className="mt-1 grid grid-cols-2 empty:hidden">
    {cells.map((cell) => (
      <IfOffered key={cell.route.kind} cell={cell} client={client} shell={shell}>
        {(waiting) => (
          <button
            type="button"
            aria-current={route.kind === cell.route.kind ? 'page' : undefined}
            onClick={() => onRoute(cell.route)}
            className="pill-row flex h-8 items-center gap-2 rounded-lg pr-1 pl-5 text-sm aria-[current=page]:bg-selected"
          >
            <span className="pill-icon text-muted-foreground">
              <cell.icon size={16} />
            </span>
            <span className="truncate">{cell.label}</span>
            {waiting && (
              <Badge tone="waiting" className="relative -ml-1 px-1.5">
                <span aria-hidden="true">{waiting.count}</span>
                <span className="sr-only">{waiting.label}</span>
              </Badge>
            )}
          </button>
        )}
      </IfOffered>
    ))}
  </div>
)
