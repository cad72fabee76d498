/** Whether the element is visible. The rail and its chat hide each other when there is no room for both. */
export const isInSight = (element: Element | null): boolean =>
  element?.checkVisibility({ visibilityProperty: true }) ?? false
