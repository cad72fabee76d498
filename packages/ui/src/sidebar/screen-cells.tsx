import type { ReactNode } from 'react'
import { rovingList } from '../kit'
import type { ScreenProps } from '../routes/screen'
import type { ScreenCell } from '../routes/screen-cell'

export type CellsProps = Pick<ScreenProps, 'client' | 'shell' | 'route' | 'onRoute'> & {
  cells: readonly ScreenCell[]
}

type OfferedProps = Pick<ScreenProps, 'client' | 'shell'> & { cell: ScreenCell; children: ReactNode }

/** Shows its children while the cell's screen is offered. */
export const IfOffered = ({ cell: { useOffered }, client, shell, children }: OfferedProps) =>
  useOffered({ client, shell }) ? children : null

/** The ways to the other screens, two to a line. */
export const ScreenCells = ({ cells, client, shell, route, onRoute }: CellsProps) => (
  <div ref={rovingList} className="mt-1 grid grid-cols-2 empty:hidden">
    {cells.map((cell) => (
      <IfOffered key={cell.route.kind} cell={cell} client={client} shell={shell}>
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
        </button>
      </IfOffered>
    ))}
  </div>
)
