/** Whether the element is visible. Without room for both, the rail and its chat hide each other. */
export const isInSight = (element: Element | null): boolean =>
  element?.checkVisibility({ visibilityProperty: true }) ?? false
