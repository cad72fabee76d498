import { expect, test } from 'vitest'
import { pastedFiles } from './pasted-files'

test.each([
  ['a picture', '<img src="a.png">', '', 1],
  ['a file with its name', '', '메뉴.png', 1],
  ['the cells of a spreadsheet', '<html><body>\n<table border=0>', '빵\t3', 0],
])('of %s', (_, html, plain, count) => {
  const files = [new File([], 'image.png')] as unknown as FileList
  const getData = (type: string) => (type === 'text/html' ? html : plain)
  expect(pastedFiles({ files, getData })).toHaveLength(count)
})
