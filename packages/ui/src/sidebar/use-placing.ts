/*
 * Holds the state of one drag: the project being dragged and the quadrant under the pointer.
 * `dragProps` go on a project's row and `dropProps` on a quadrant. A drop calls `onPlace` only if
 * `canPlace` allows that quadrant.
 */
import type { ProjectView } from '@pelmoria/contract'
import { type DragEvent, useState } from 'react'
import { canPlace, type Quadrant } from './quadrants'

const DRAG_TYPE = 'application/x-pelmoria-project'

/** What a project's row needs in order to be dragged. */
export type DragProps = ReturnType<ReturnType<typeof usePlacing>['dragProps']>

/** Lets projects be dragged from one quadrant to another. */
export const usePlacing = (onPlace: (project: ProjectView, quadrant: Quadrant) => void) => {
  const [dragged, setDragged] = useState<ProjectView | null>(null)
  const [over, setOver] = useState<Quadrant | null>(null)
  const accepts = (quadrant: Quadrant) => dragged !== null && canPlace(dragged, quadrant)
  const end = () => {
    setDragged(null)
    setOver(null)
  }

  return {
    accepts,
    dragProps: (project: ProjectView) => ({
      draggable: true,
      onDragStart: ({ dataTransfer }: DragEvent) => {
        // The drop handler reads the project from state, not from this data.
        dataTransfer.setData(DRAG_TYPE, project.id)
        dataTransfer.effectAllowed = 'move'
        // The browser cancels a drag if the page changes during "dragstart".
        setTimeout(() => setDragged(project))
      },
      onDragEnd: end,
    }),
    dropProps: (quadrant: Quadrant) => ({
      'data-drop': over === quadrant || undefined,
      onDragOver: (event: DragEvent) => {
        // Without `preventDefault` the browser refuses the drop, so a quadrant that does not
        // accept the project is neither marked nor droppable.
        if (!accepts(quadrant)) return
        event.preventDefault()
        event.dataTransfer.dropEffect = 'move'
        setOver(quadrant)
      },
      onDragLeave: ({ currentTarget, relatedTarget }: DragEvent) => {
        // "dragleave" also fires when the pointer moves onto a child of the quadrant. The mark is
        // cleared only when the pointer really goes outside.
        if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) setOver(null)
      },
      onDrop: (event: DragEvent) => {
        event.preventDefault()
        end()
        // `end` has only scheduled the reset; `dragged` and `accepts` still see the values of this
        // render.
        if (dragged && accepts(quadrant)) onPlace(dragged, quadrant)
      },
    }),
  }
}
