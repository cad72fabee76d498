/** The distance that a view has to move to centre an element; 0 on an axis where all of the element is visible. */
export const wayIntoView = (element: Element, view: Element): { x: number; y: number } => {
  const [inner, outer] = [element.getBoundingClientRect(), view.getBoundingClientRect()]
  const offsetBetween = (near: 'left' | 'top', far: 'right' | 'bottom') =>
    inner[near] < outer[near] || inner[far] > outer[far]
      ? (outer[near] + outer[far] - inner[near] - inner[far]) / 2
      : 0
  return { x: offsetBetween('left', 'right'), y: offsetBetween('top', 'bottom') }
}
