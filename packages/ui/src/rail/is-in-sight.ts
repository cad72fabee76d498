/** Whether the element is drawn. The rail and its chat hide each other where they have one place. */
export const isInSight = (element: Element | null): boolean =>
  element?.checkVisibility({ visibilityProperty: true }) ?? false
