import type { Locator } from 'playwright-core'

/** Drags a row of the sidebar onto the drop zone, which exists only during the drag. */
export const dragBeside = async (row: Locator) => {
  const page = row.page()
  const zone = page.getByText('여기에 놓으면 나란히 열려요', { exact: true })
  await row.hover()
  await page.mouse.down()
  await page.getByRole('main').hover({ position: { x: 40, y: 300 }, force: true })
  await zone.hover()
  await zone.hover({ position: { x: 20, y: 20 } })
  await page.mouse.up()
  await zone.waitFor({ state: 'detached' })
}
