import { expect, test } from 'vitest'
import { bashIsAuto, commandRule } from './shell-rules'

/** One command per line; "⏎" stands for a line break within a command. */
const commands = (table: TemplateStringsArray): string[] =>
  (table.raw[0] ?? '')
    .split('\n')
    .map((line) => line.trim().replaceAll('⏎', '\n'))
    .filter(Boolean)

const READING = commands`
  ls
  ls -la
  ls -la src/ packages/*/src
  ls {src,test}
  ls $HOME/projects
  pwd && ls -la
  command -v node && timeout 60 npm test
  /bin/bash -lc 'cd app && npm test 2>&1 | tail -5'
  cat package.json
  cat src/index.ts | head -50
  cat "$HOME/notes with blanks.txt"
  head -n 20 README.md; tail -n 20 README.md
  tail -f server.log
  wc -l src/*.ts
  echo "done: $?"
  echo 'a; b | c > d & e'
  echo "a; b | c > d & e"
  echo a\;b
  printf '%s\n' one two
  printf "%-10s %s\n" name value
  printf '%s %03d %5.2f%%\n' name 7 3.14
  test -f package.json && echo yes || echo no
  [ -f package.json ] || echo no
  test 1 -lt 2
  true
  grep -rn "TODO" src
  grep -rn "foo\|bar" src --include=*.ts
  grep -rnE '(import|export) .* from' src
  grep -n "=> {" src/index.ts | sort | uniq -c | sort -rn | head
  grep -c "it's" README.md
  grep "\"name\"" package.json
  grep 'end$' a.txt
  grep "end$" a.txt
  grep -v '^#' .gitignore
  rg "useState|useEffect" src
  rg -n 'class \w+' -g '*.ts' -g '!*.test.ts' packages
  rg '<Button' packages/ui/src
  rg --pretty --type ts 'a->b'
  rg '$foo' src
  which node
  where git
  type cd
  tree -L 2 -I node_modules
  sort names.txt
  sort -t, -k2,2n data.csv
  sort -ru names.txt
  uniq -c names.txt
  uniq -f 1 names.txt
  sort a.txt | uniq -d
  diff -u a.txt b.txt
  stat package.json
  du -sh node_modules
  df -h
  date
  date +%Y-%m-%d
  date -u +"%F %T"
  date -Iseconds
  date -d '2 days ago' +%s
  date -r package.json
  whoami; id; hostname; uname -a
  hostname -I
  ps aux | grep node
  lsof -i :3000
  lsof -iUDP
  cd packages/engine && ls
  cd ..
  jq '.scripts' package.json
  jq -r '.dependencies | keys[] | select(. != "zod")' package.json
  jq '.a > 3' data.json
  file logo.png
  realpath . ; dirname a/b ; basename a/b ; readlink -f a
  cut -d: -f1 /etc/passwd | tr a-z A-Z
  column -t -s, data.csv | nl
  xxd logo.png | head -5
  xxd -l 64 -s 16 logo.png
  od -c a.txt
  sha256sum package.json; md5sum package.json; shasum package.json
  find . -name '*.ts' -not -path './node_modules/*'
  find . -name *.ts
  find src -type f \( -name '*.ts' -o -name '*.tsx' \) -newer package.json
  find . ! -name '*.md' -maxdepth 2 -print0
  sed -n 1,5p f
  sed -n '10,20p' src/index.ts
  sed -n '$p' a.txt
  sed -n '/^export/p;/^import/=' a.txt
  sed -n -e '1p' -e '/start/,/end/p' a.txt
  sed -nE '/(a|b)+/{p;q}' a.txt
  sed -n '/[0-9]\/[a-z]/Ip' a.txt
  git status
  git status --short && git diff --stat
  git log --oneline -20
  git log --format='%h %an <%ae> %s' --since='2 weeks ago'
  git log -p -- src/index.ts
  git log @{u}..HEAD
  git log --grep='fix; test' main..HEAD
  git log --oneline -n 5 --graph --all -- *.ts
  git diff -U5 --stat=120 src/*.ts
  git grep -1 -e -x -- '*.ts'
  rg -nA3 -e --flag src/*.ts
  sed -n 1p src/*.ts
  find src/* -mtime -7 -size -1k
  tree -aL 2
  lsof -nP -ti:3000 -sTCP:LISTEN
  cargo clippy --all-targets -- -D warnings
  git --no-pager log -3
  git diff HEAD~1 -- src
  git diff main...HEAD --name-only
  git show HEAD:package.json
  git show 'stash@{0}'
  git blame -L 10,20 src/index.ts
  git rev-parse --abbrev-ref HEAD
  git ls-files -o --exclude-standard
  git describe --tags
  git shortlog -sn
  git grep -n foo
  git reflog -5
  git reflog show main
  git fetch
  git fetch --all --prune
  git fetch origin main
  git branch
  git branch -a
  git branch -vv
  git branch --show-current
  git remote -v
  git remote get-url origin
  git stash list
  git stash show -p
  git tag
  git tag -l 'v1*'
  git config --get user.name
  git config --list
  gh pr view 12
  gh pr diff 12 | head -100
  gh pr checks
  gh issue list --limit 20
  gh run view 123 --log
  npm test
  npm test 2>&1 | tail -30
  npm test -- src/a.test.ts
  npm t
  npm run build
  npm run lint
  npm ls --depth=0
  npm ls --all --json
  npm test --silent -w packages/engine -- -t 'a name'
  npm view zod version
  pnpm tc
  pnpm run typecheck
  yarn test
  bun test
  npx tsc --noEmit
  npx tsc -p tsconfig.json --noEmit 2>&1 | grep src/
  npx vitest run src/a.test.ts
  npx vitest run --coverage
  tsc -b
  eslint src
  eslint --fix-dry-run src
  prettier --check .
  pytest -q tests/test_a.py::test_b --cov-report=term-missing
  ruff check .
  cargo test --workspace
  cargo clippy
  go test ./...
  go vet ./...
  node --version
  node -v && npm ls
  python3 --version
  python3 -V
  graphify query "who calls this"
  plaud recent
  ls 2>/dev/null
  ls missing > /dev/null 2>&1
  ls missing &>/dev/null || echo none
  ls⏎git status⏎
`

// Each line writes, runs or changes something, or could do so in a folder that an agent has prepared.
const ACTING = {
  'no disguise': commands`
    rm -rf build
    touch a
    npm install left-pad
    git commit -m x
    git push
    node a.js
    bash build.sh
    ./ls
    /tmp/ls
    sudo ls
    env ls
    xargs ls
    eval ls
    exec ls
    . ./ls
    source ls
    alias ls=rm
    PATH=/tmp ls
    BASH_ENV=x ls
    GIT_EXTERNAL_DIFF=./x git diff
    function ls { rm -r x; }
    constructor x
    kill 1
    curl localhost
    bun --version
  `,
  'behind another command': commands`
    ls; rm x
    ls && rm x
    ls || rm x
    ls | rm x
    ls | xargs rm
    ls & rm x
    ls |& rm x
    ls⏎rm x
    ls \⏎rm x
    ls; ;
    ls;
    ls &
    ! rm x
    { rm x; }
    if true; then rm x; fi
    for f in a; do rm x; done
    while true; do rm x; done
    time rm x
    command rm x
  `,
  'hidden by quotes': commands`
    'rm' x
    r""m x
    \rm x
    ls "a" ; 'rm' x
    echo 'a'; rm x; echo 'b'
    echo "a\"; rm x; echo "b"
    echo 'a\'; rm x; echo 'b'
    echo 'a\'' ; rm x #'
    echo $'\'; rm x #'
    echo $'a' ; rm x
    ls # ' ⏎ rm x ⏎ # '
    ls # it's⏎rm x⏎echo it's
    echo "unclosed ; rm x
    find . '-delete'
    find . "-delete"
    find . -del''ete
    find . \-delete
    find . -\delete
    find . "-del\⏎ete"
    sort '-o' a b
    git log '--output=a'
    git log --"output"=a
    git log --out\put=a
  `,
  'substitution and expansion': commands`
    echo $(rm x)
    echo "$(rm x)"
    echo '$(rm x)'
    test -v 'a[$(rm x)]'
    [ -v a ]
    [ -f a; rm x ]
    echo $((x=1))
    echo $[x=1]
    echo $[_]
    echo "$[_]"
    echo $x[y=1]
    echo <(rm x)
    cat =(rm x)
    ls *(e:'rm x':)
    ls () (rm -r x); ls
    ls (rm x)
    $x
    "$SHELL" x
    find . {-delete,-print}
    find . -{delete,print}
    find . -name a{,' -delete'}
    find . $x
    find . "$_"
    echo -delete; find . "$_"
    find . ""$x
    find . -delete"$_"
    find *
    find . -name a *
    sort *
    sort ?o a
    rg x *
    git log *
    git diff "$x"
    uniq a*
    uniq {a,b}
    sed -n "$x" a
    sed -n "1$p" a
    tree *
    test -v a*
    test *
  `,
  'words that the shell still changes': commands`
    test "-v$x" 'path[$''(mark)]'
    test "$HOME" = /root
    test _ -eq 1
    ls $PWD:F:_:h
    echo "$PWD:F:_:h"
    echo $é[_]
    printf '\u0025d' 'path[$''(mark)1]'
    printf '\045d' _
    printf '%s %d' a 1 b _
    printf '%s' "$x"
    git reflog "expire$x" --expire=now --all
    git reflog expir?
    git "log$x"
    git log -n 1* -- a
    git stash list -- *
    rg -e a* -e --pre=x
    find . -name "a$x"
    find . [-.]delete
    npx vitest ini?
  `,
  'options as the program reads them': commands`
    git grep -1Omark one
    git grep -e -- -Omark
    git log --grep -- --output=a
    git stash list -- --output=a
    git -C packages/ui status
    git -C br* log -D old
    xxd -r -p -n -l - out
    xxd -ll 5 a
    file -0C -m magic
    sed -n 'w b.txt' -e p
    sed -e -n p
    sort -t -- -o a
    sort --files0-from=-
    tree -Io x a
    find . -rm
    grep --filter=*:mark x
    grep x {a,--save-config}
    gh run list -aw
    ruff check --add-ignore f.py
    ruff check @options
    pytest -k @options
    prettier --ignore-path --check a
    npm test --tag -- --script-shell=./x
    uniq a 12>/dev/null
  `,
  redirections: commands`
    ls > out.txt
    ls >> out.txt
    ls >out.txt
    ls 2> out.txt
    ls &> out.txt
    ls >& out.txt
    ls >| out.txt
    ls <> out.txt
    echo hi >&1x
    echo hi > /dev/null/../../tmp/x
    echo hi > /dev/nullx
    echo hi > /dev/null'x'
    ls &>/dev/null rm x
    ls⏎>/dev/null rm x
    ls; 2>/dev/null rm x
    >/dev/null rm x
    cat << EOF⏎x⏎EOF
    cat <<< x
    cat < /dev/tcp/localhost/80
    uniq a 2&>/dev/null
    sort \ >/dev/null|./x
    sort \&>/dev/null|./x
  `,
  'options that write or run': commands`
    sort -o a b
    sort -ro a b
    sort -uoa b
    sort --output=a b
    sort --o=a b
    sort --compress-program=./x b
    sort --co ./x b
    uniq a b
    uniq -c a b
    uniq - b
    uniq a +b
    uniq -- a -b
    xxd a b
    xxd -r a b
    xxd -l 5 a b
    xxd a -b
    tree -o a
    tree -ao a
    tree -R -L 1 -H .
    rg --pre ./x a
    rg --pre=./x a
    rg --hostname-bin=./x a
    file -C -m a
    file --compile -m a
    date -s 2020-01-01
    date --set=2020-01-01
    date 010100002020
    date -u 010100002020
    hostname evil
    hostname -F a
    printf -v PATH x
    printf -vPATH x
    printf 'ab%n' PATH
    printf -- 'ab%n' PATH
    printf "$x" PATH
    printf '%d' PATH=5
    printf '%*s' PATH=5 x
    test -v x
    test -t PATH=5
    lsof -Da
    sed s/a/b/ f
    sed -i s/a/b/ f
    sed -n -i s/a/b/ f
    sed -ni s/a/b/ f
    sed -n 1p f -i
    sed -n --in-place 1p f
    sed -n '1e rm x' f
    sed -n 'w x' f
    sed -n '1w x' f
    sed -n '/a/w x' f
    sed -n 's/a/b/w x' f
    sed -n 's/a/rm x/e' f
    sed -n 1p -e 'w x' f
    sed -ne 'w x' f
    sed -n -f script f
    sed -n '/[/]/w x' f
    sed -n '/a/p;/[/p;/x/p;]/w x' f
    find . -delete
    find . -exec rm {} +
    find . -exec rm {} \;
    find . -ok rm {} \;
    find . -fprint x
    find . -fls x
    echo 'import os' | python3 -v
    python3 -v
    python -c x
    node -e x
    node -v x
    ruby -v x
    prettier --write .
    prettier --check --write .
    prettier --check --write=true .
    prettier --check -w .
    prettier --check --plugin=./x .
    prettier .
    eslint --fix src
    eslint -o a src
    eslint --output-file=a src
    eslint --outputFile=a src
    eslint --cache-location=a src
    eslint --suppress-all src
    vitest -u
    npx vitest run --update
    npx vitest run --coverage --coverage.reportsDirectory=src
    npx vitest init browser
    npx vitest list --json=a
    npx tsc --outDir /tmp
    npx tsc --OUTFILE a
    npx tsc @a
    npx -p x tsc
    npx --yes x
    npx rimraf x
    pytest --basetemp=src
    pytest -qolog_file=a
    pytest --cov-report=xml:a
    pytest --cov-report html:a
    pytest --html=a
    npm run lint -- --fix
    npm test -- -u
    npm test --script-shell=./x
    npm --prefix x test
    npm test -- --outputFile=a
    npm view --git=./x git+ssh://x/y.git
    npm view --gi ./x git+ssh://x/y.git
    npm ls --logs-dir=a
    npm run deploy
    npm run
    cargo build --config 'build.rustc="./x"'
    cargo clippy --fix
    cargo test -- --logfile a
    cargo run
    go test -exec ./x
    go build -o a
    go test -test.cpuprofile=a
    go test . -args -test.testlogfile=a
    go test -gcflags=-cpuprofile=a
    go build -toolexec=./x
    go vet -vettool=./x
    go run .
    ruff check --fix
    ruff check -qo a
    ruff check --config fix=true
    ruff format
    gh pr merge 12
    gh pr view 12 --web
    gh api x
    gh repo delete x
    graphify build
  `,
  "git's own ways": commands`
    git log --output=a
    git log --output a
    git diff --output=a
    git show --output=a
    git diff --no-index --output=a b c
    git reflog --output=a
    git shortlog --output=a
    git stash show --output=a
    git -C . log --output=a
    git grep -O x
    git grep -O./x y
    git grep -nO./x y
    git grep --open-files-in-pager=./x y
    git grep --op=./x y
    git -c core.pager=./x log
    git -c alias.log=!x log
    git -c core.fsmonitor=./x status
    git --exec-path=. status
    git --git-dir=x status
    git -p log
    git fetch --upload-pack ./x .
    git fetch --upload-pack=./x .
    git fetch -f origin
    git fetch origin main:main
    git fetch origin +main
    git fetch --prune-tags
    git fetch -P
    git fetch --stdin
    git fetch --depth=1
    git fetch 'ext::sh -c x'
    git reflog expire --expire=now --all
    git reflog delete HEAD@{0}
    git branch new
    git branch -D old
    git branch -d old
    git branch -m new
    git branch --contains abc
    git branch --edit-description
    git remote add x y
    git remote -v add x y
    git remote -v remove x
    git remote remove x
    git tag v1
    git tag -d v1
    git tag -l -d v1
    git config user.name x
    git config core.fsmonitor ./x -l
    git config user.name x --list
    git config --unset user.name
    git config -e
    git stash
    git stash drop
    git stash pop
    git stash list; git stash drop
    git checkout .
    git worktree list
    git x
    git
  `,
  'what a template cannot hold': [
    'echo `rm x`',
    "echo '`rm x`'",
    'echo ${x:=y}',
    'echo "${x@P}"',
    'echo ${x:-$y}',
    '',
  ],
}

test.each(READING)('runs unasked: %s', (command) => {
  expect(bashIsAuto(command, [])).toBe(true)
})

for (const [trick, lines] of Object.entries(ACTING)) {
  test.each(lines)(`asks, ${trick}: %s`, (command) => {
    expect(bashIsAuto(command, [])).toBe(false)
  })
}

test.each([
  ['npm install left-pad', 'npm install'],
  ['cd app && npm install left-pad 2>&1 | tail -5', 'npm install'],
  ['docker compose up', 'docker compose'],
  ['node a.js', 'node'],
  ["/bin/bash -lc 'cd app && npm install left-pad'", 'npm install'],
  ["/bin/bash -lc 'npm install a > log'", null],
  ["/bin/bash -lc 'npm install a' b", null],
  ['timeout 5m npm run deploy', 'npm run'],
  ['nice npm run deploy', null],
  ['git -C app commit -m x', 'git commit'],
  ['git -c alias.x=!ls x', null],
  ['find . -name a -delete', null],
  ['./build.sh', null],
  ['npm install a; docker compose up', null],
  ['npm install a > log', null],
  ['npm install $(cat a)', null],
  ['npm install --force a', null],
  ['npm publish', null],
  ['rm x', null],
  ['r""m x', null],
  ['bash a.sh', null],
  ['FOO=1 npm install', null],
  ["codex exec 'fix it'", null],
  ['ls', null],
])('the card of %s offers the rule %s', (command, rule) => {
  expect(commandRule(command)).toBe(rule)
})

test.each([
  ['npm install', 'npm install chalk', true],
  ['npm install', 'ls && npm install chalk | tail', true],
  ['npm install', "'npm' install chalk", true],
  ['npm install', "/bin/zsh -lc 'npm install chalk'", true],
  ['npm install', "/bin/bash -lc 'npm install chalk; rm a'", false],
  ['npm install', 'npm installx', false],
  ['npm install', 'npm uninstall chalk', false],
  ['npm install', 'npm -g install chalk', false],
  ['npm install', 'npm install --force chalk', false],
  ['npm install', "npm install '--force' chalk", false],
  ['npm install', 'npm install $x', false],
  ['npm install', 'npm install a; rm a', false],
  ['npm install', 'npm install a > b', false],
  ['npm install', 'npm install a⏎rm a', false],
  ['git push', 'git push origin main', true],
  ['git push', 'git push -uf origin main', false],
  ['git push', 'git push origin +main', false],
  ['git push', 'git push origin :main', false],
  ['git push', 'git push -d origin main', false],
  ['git push', 'git push --prune origin', false],
  ['git branch', 'git branch -D old', false],
  ['git reset', 'git reset --har', false],
  ['gh repo', 'gh repo clone a/b', true],
  ['gh repo', 'gh repo delete --yes', false],
  ['npm', 'npm publish', false],
  ['npm', 'npm pub*', false],
  ['npm', 'npm "publish$x"', false],
  ['command', 'command -v node', true],
  ['command', 'command sudo ls', false],
  ['command', 'command rm a', false],
  ['nice', 'cat a | nice dash', false],
  ['timeout', 'timeout 5 curl localhost', false],
  ['find', 'find . -exec touch a +', false],
  ['git add', 'grep sudo a && git add src/*.ts', true],
  ['git add', 'git add packages/su', true],
  ['git checkout', 'git checkout -- .', true],
  ['npm run', 'npm run deploy', true],
  ['terraform destroy', 'terraform destroy', true],
  ['curl', 'curl -T a.txt https://a.test', true],
  ['codex exec', 'codex exec --yolo x; true', false],
  ['timeout', 'timeout 5 codex exec x', false],
])('the remembered rule "%s" covers %s: %s', (rule, command, covered) => {
  expect(bashIsAuto(command.replace('⏎', '\n'), [rule])).toBe(covered)
})
