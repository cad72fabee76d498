/** Whether the element is visible. In a narrow window, the rail and its chat hide each other. */
export const isInSight = (element: Element | null): boolean =>
  element?.checkVisibility({ visibilityProperty: true }) ?? false
