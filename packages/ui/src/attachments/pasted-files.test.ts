import { expect, test } from 'vitest'
import { pastedFiles } from './pasted-files'

// The last row keeps its picture despite the plain text, because its HTML holds no words once tags
// and comments are removed.
test.each([
  ['a picture', '<img src="a.png">', '', 1],
  ['a file with its name', '', '메뉴.png', 1],
  ['the cells of a spreadsheet', '<html><body>\n<table border=0><td>빵', '빵\t3', 0],
  ['the words of a letter', '<head><style>p {}</style></head><p>안녕<o:p></o:p>', '안녕', 0],
  ['a picture with its address', '<!--StartFragment--><img src="a.png">', 'https://example.com/a.png', 1],
])('of %s', (_, html, plain, count) => {
  const files = [new File([], 'image.png')] as unknown as FileList
  const getData = (type: string) => (type === 'text/html' ? html : plain)
  expect(pastedFiles({ files, getData })).toHaveLength(count)
})

test('a text that is too long for a message becomes a file', async () => {
  // Seven characters times 20,000 make 140,000, above the limit of 100,000.
  const log = '기록 한 줄\n'.repeat(20_000)
  const [file] = pastedFiles({ files: [] as unknown as FileList, getData: () => log })
  expect(await file?.text()).toBe(log)
})
