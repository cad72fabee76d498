/*
 * Splits the arguments of grep, rg, git grep, sed and jq into options with their values, operands
 * and the words after "--". The readers make no decision themselves: an option outside the table
 * only sets `known` to false, and the caller must look at that before relying on the rest. The "="
 * marks matter most, because a wrong one shifts the operands. For "grep -e foo a.txt" the value
 * "foo" belongs to "-e", which leaves "a.txt" as the only operand.
 */
import { optionReader } from './read-options'

// Programs whose first operand is a pattern or a script, unless an option gives one.

export const readGrep = optionReader({
  options: `-E -F -G -P -e= -f= -i -y -w -x -z -s -v -V -m= -b -n -H -h -o -q -a -I -d= -D= -r -R -L -l -c -T -Z -U
    -A= -B= -C= -0 -1 -2 -3 -4 -5 -6 -7 -8 -9 --extended-regexp --fixed-strings --basic-regexp --perl-regexp --regexp=
    --file= --ignore-case --no-ignore-case --word-regexp --line-regexp --null-data --no-messages --invert-match
    --max-count= --byte-offset --line-number --line-buffered --with-filename --no-filename --only-matching --quiet
    --silent --binary-files= --text --directories= --recursive --dereference-recursive --include= --exclude=
    --exclude-dir= --files-without-match --files-with-matches --count --null --before-context= --after-context=
    --context=? --color=? --colour=? --no-group-separator --version --help`,
  dashValues: '-e --regexp',
})

/**
 * Letters differ from grep's: "-r" takes a replacement here, so "-r X pat" has the single operand
 * "pat", while `readGrep` would report both "X" and "pat". "--pre" is not listed, since it runs a
 * program on the searched files.
 */
export const readRg = optionReader({
  options: `-e= -f= -s -F -i -v -x -m= -U -P -S -a -j= -w -L -g= -. -d= -t= -T= -u -A= -B= -C= -b -h -n -N -M= -0 -o -p
    -q -r= -H -I -c -l -V -E= --regexp= --file= --case-sensitive --crlf --encoding= --engine= --fixed-strings
    --ignore-case --invert-match --line-regexp --max-count= --multiline --multiline-dotall --no-unicode --null-data
    --pcre2 --smart-case --text --threads= --word-regexp --binary --follow --glob= --iglob= --glob-case-insensitive
    --hidden --no-hidden --max-depth= --maxdepth= --max-filesize= --no-ignore --no-ignore-dot --no-ignore-global
    --no-ignore-parent --no-ignore-vcs --no-require-git --one-file-system --type= --type-not= --type-add= --type-list
    --unrestricted --after-context= --before-context= --context= --byte-offset --color= --colors= --column --no-column
    --context-separator= --no-context-separator --heading --no-heading --line-buffered --line-number --no-line-number
    --max-columns= --max-columns-preview --null --only-matching --passthru --pretty --quiet --replace= --sort= --sortr=
    --sort-files --trim --vimgrep --with-filename --no-filename --count --count-matches --include-zero --files
    --files-with-matches --files-without-match --json --no-messages --no-config --stats --help --version`,
  dashValues: '-e --regexp',
})

/**
 * `also` is tested before a word is split into letters, so "-20" stays one option; split, it would
 * fail as the unknown "-2" and "-0". "-O" is left out because it opens the matches in a pager
 * program.
 */
export const readGitGrep = optionReader({
  options: `-v -i -w -a -I -r -E -G -F -P -n -h -H -l -L -z -o -c -p -W -q -e= -A= -B= -C= -m= --cached --no-index
    --untracked --exclude-standard --recurse-submodules --invert-match --ignore-case --word-regexp --text --max-depth=
    --extended-regexp --basic-regexp --fixed-strings --perl-regexp --line-number --column --full-name --name-only
    --files-with-matches --files-without-match --null --only-matching --count --color=? --no-color --break --heading
    --context= --before-context= --after-context= --show-function --function-context --and --or --not --all-match
    --quiet --max-count=`,
  also: /^-\d+$/,
  dashValues: '-e',
})

/**
 * "-i" is missing because it edits files in place, so a command with it is not `known`.
 */
export const SED_OPTIONS = '-n -E -r -s -u -e='
/**
 * In "-ne p a.txt" the "-e" ends the group and takes "p" as its script, which leaves "a.txt" as
 * the operand. In "-n 5p a.txt" the script is the first operand instead.
 */
export const readSed = optionReader({ options: SED_OPTIONS })

/** "--arg" and similar options take two words and are not supported, so they count as unknown. */
export const readJq = optionReader({
  options: `-r -j -a -c -n -s -e -S -C -M -R --raw-output --join-output --compact-output --null-input --slurp
    --exit-status --sort-keys --color-output --monochrome-output --raw-input --tab --indent= --stream --seq`,
})
