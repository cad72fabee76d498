import type { Node } from './tree'

/** Items such as "3. 납품일" and "7. 위약금" keep their numbers. The standard rules would number them 3 and 4. */
export const ownNumbers =
  () =>
  (tree: Node, file: { toString(): string }): void => {
    const source = String(file)
    const visit = ({ ordered, children = [] }: Node): void => {
      if (ordered) {
        const numbers = children.map(({ position }) =>
          Number.parseInt(source.slice(position?.start.offset), 10),
        )
        if (hasGaps(numbers)) {
          for (const [place, item] of children.entries())
            item.data = { hProperties: { value: numbers[place] } }
        }
      }
      children.forEach(visit)
    }
    visit(tree)
  }

/** Whether the numbers rise with gaps. Items that are all numbered 1 mean 1, 2, 3. */
const hasGaps = (numbers: number[]): boolean => {
  const steps = numbers.slice(1).map((number, place) => number - (numbers[place] ?? 0))
  return steps.every((step) => step > 0) && steps.some((step) => step > 1)
}
