/*
 * Runs joinEdits on one small report that two sides have changed independently, and expects the
 * joined text, or undefined where both touched the same paragraph.
 */
import { expect, test } from 'vitest'
import { joinEdits } from './join-edits'

/**
 * The blank line inside the list is followed by an indented line, so joinEdits treats the whole
 * list as one paragraph.
 */
const REPORT = '# 보고서\n\n## 1장\n\n하나\n\n## 2장\n\n- 둘\n\n  셋\n'

test.each<[string, (text: string) => string, (text: string) => string, string | undefined]>([
  [
    'each another chapter',
    (text) => text.replace('하나', '하나 더'),
    (text) => `${text.replace('셋', '넷')}\n## 3장\n`,
    '# 보고서\n\n## 1장\n\n하나 더\n\n## 2장\n\n- 둘\n\n  넷\n\n## 3장\n',
  ],
  [
    'both the same paragraph',
    (text) => text.replace('하나', '한'),
    (text) => text.replace('하나', '1'),
    undefined,
  ],
  [
    'one deletes what the other changes',
    (text) => text.replace('하나\n\n', ''),
    (text) => text.replace('하나', '1'),
    undefined,
  ],
  [
    'both add a chapter at the end',
    (text) => `${text}\n## 3장\n`,
    (text) => `${text}\n## 4장\n`,
    `${REPORT}\n## 3장\n\n## 4장\n`,
  ],
  [
    'the file has the addition already',
    (text) => `${text}\n## 3장\n`,
    (text) => `${text}\n## 3장\n\n## 4장\n`,
    `${REPORT}\n## 3장\n\n## 4장\n`,
  ],
])('%s', (_, mine, theirs, joined) => {
  expect(joinEdits(REPORT, mine(REPORT), theirs(REPORT))).toBe(joined)
  // Applied after `mine` and `theirs`, since a search text such as '하나\n\n' would not be found
  // between CRLF line ends.
  const asOnWindows = (text: string) => text.replaceAll('\n', '\r\n')
  expect(joinEdits(asOnWindows(REPORT), asOnWindows(mine(REPORT)), asOnWindows(theirs(REPORT)))).toBe(
    joined && asOnWindows(joined),
  )
})
