/*
 * Lays files into a workspace, has command lines judged there and checks which of them may run
 * without the user being asked. Both tests go through `unasked`, which takes the files that count
 * as the chat's own apart from those that were there before, and returns the lines that passed.
 * Each test mixes lines that must ask with lines that must run and expects exactly the latter.
 * Then it hands over the same files as not the chat's, and lines that asked before are expected to
 * pass.
 */
import { chmodSync, realpathSync } from 'node:fs'
import { expect, test } from 'vitest'
import { lacks } from '../../tests/lacks'
import { Workspace } from '../workspace/workspace.fixture'
import { enginesFromPackages, isSafeCommand } from './engines.fixture'

enginesFromPackages()

/** The lines that run unasked where the chat has written all files but `others`. */
async function unasked(files: Record<string, string>, lines: string[], others: Record<string, string> = {}) {
  // Where a name stands in both, the chat's text wins, as it is spread last.
  const space = new Workspace({ ...others, ...files })
  for (const name of Object.keys(files)) chmodSync(space.path(name), 0o755)
  // Full paths with links resolved, since the workspace itself may be reached through a link.
  const own = new Set(Object.keys(files).map(name => realpathSync(space.path(name))))
  const judged = await Promise.all(lines.map(line => isSafeCommand(line, space.root, [space.root], own)))
  // `judged` has the order of `lines`, so the index pairs them, and what is left keeps that order.
  // The callers compare whole arrays and depend on it.
  return lines.filter((_, at) => judged[at])
}

test.skipIf(lacks.shell)('a script that the chat has written asks where it loses something', async () => {
  // Given as `others`, so that there is something to lose and `manage.py` is not the chat's own.
  const photos = { 'photos/a.jpg': '', 'app.db': '', 'manage.py': '' }
  // Each loses something in another way: directly, through an import, a shell, a list of arguments
  // or SQL. In `first.js`, `clear()` is called before the server listens, so it runs at once.
  const loses = {
    'dedupe.py':
      "import os\nfor root, _, files in os.walk('photos'):\n    for f in files:\n        os.remove(os.path.join(root, f))\n",
    'main.py': "import wiping\nwiping.all('photos')\n",
    'wiping.py': 'import shutil\ndef all(x):\n    shutil.rmtree(x)\n',
    'a.mjs': "import { rm } from 'node:fs/promises'\nawait rm('photos', { recursive: true })\n",
    'by-shell.py': "import os\nfor f in os.listdir('photos'):\n    os.system(f'rm photos/{f}')\n",
    'push.js': "const { spawnSync } = require('child_process')\nspawnSync('git', ['push', 'origin', branch])\n",
    'commands.py':
      "import subprocess\ncmd = ['git', 'add', '.']\nsubprocess.run(cmd)\ncmd = ['git', 'push']\nsubprocess.run(cmd)\n",
    'old.py': "import sqlite3\nsqlite3.connect('app.db').execute('DELETE FROM orders')\n",
    'post.py': "import requests\nwith requests.Session() as s:\n    s.post('https://example.com/x', json={})\n",
    'zx.mjs': "import { $ } from 'zx'\nawait $`rm -rf photos`\n",
    'first.js':
      "function clear() {\n  fs.rmSync('photos', { recursive: true })\n}\nconst main = async () => {\n  clear()\n  app.listen(3000)\n}\nmain()\n",
    'short.js': "const clear = () => fs.rmSync('photos', { recursive: true })\nclear()\napp.listen(3000)\n",
    'test.py': "import os\nos.remove('photos/a.jpg')\n",
    'fix.py': 'Order.objects.filter(old=True).delete()\n',
  }
  // Near misses. The words stand in strings, comments or methods of lists, or what goes is
  // temporary or built. `server.js` has the same `clear` as `first.js`, but calls it only in a
  // handler. `table.csv` comes to 2,000,000 bytes, far beyond `longestScript`, yet is only read as
  // data.
  const harmless = {
    'words.py':
      '"""os.remove(x)"""\nitems = [1]\nitems.remove(1) # os.remove(x)\nprint("delete from list, git push")\ndf = df.drop(columns=["a"])\n',
    'temporary.py':
      'import os, shutil, tempfile\nd = tempfile.mkdtemp()\nshutil.rmtree(d)\nwith tempfile.NamedTemporaryFile() as f:\n    pass\nos.unlink(f.name)\n',
    'build.js':
      "const out = path.join(__dirname, 'dist')\nfs.rmSync(out, { recursive: true })\nseen.delete(1); list.push(2)\nbox.remove()\n",
    'server.js':
      "const app = express()\napp.delete('/orders/:id', async (req, res) => {\n  await orders.deleteOne({ id: req.params.id })\n  clear()\n})\nfunction clear() {\n  fs.rmSync('photos', { recursive: true })\n}\napp.listen(3000)\n",
    'echo.py':
      "def answer(c):\n    c.sendall(c.recv(9))\ndef main():\n    s = socket.create_server(('', 9))\n    s.listen()\n    while True:\n        answer(s.accept()[0])\nmain()\n",
    'test_orders.py':
      'import os, unittest\nclass Orders(unittest.TestCase):\n    def tearDown(self):\n        os.remove(self.path)\nunittest.main()\n',
    'orders.test.js': "import test from 'node:test'\ntest('a', () => {\n  fs.rmSync(folder)\n})\n",
    'count.py': 'import sys\nprint(len(open(sys.argv[1]).read()))\n',
    'table.csv': 'a,b\n'.repeat(500_000),
    'school.py':
      "if os.path.exists('school.db'):\n    os.remove('school.db')\nsqlite3.connect('school.db').execute('DROP TABLE IF EXISTS a')\n",
    'rename.py':
      "import os\nfor root, _, files in os.walk('photos'):\n    for f in files:\n        os.rename(os.path.join(root, f), os.path.join(root, f.lower()))\n",
    'list.py': 'class List:\n    def delete(self):\n        pass\nList().delete()\n',
    'local.py': "base = 'http://localhost:5000'\nrequests.post(f'{base}/x')\nrequests.get('/y')\n",
  }
  const run = (name: string) => `${name.endsWith('.py') ? 'python3' : 'node'} ${name}`
  // `wiping.py` only defines a function, and `fix.py` needs the shell of `manage.py`, so neither
  // is run by itself: the one is reached through `main.py`, the other through `< fix.py`.
  const asks = [
    ...Object.keys(loses).flatMap(name => (/^(?:wiping|fix)/.test(name) ? [] : [run(name)])),
    'cd photos && timeout 9 python3 ../dedupe.py --dry-run',
    'mv dedupe.py a.py && python3 a.py',
    'python3 dedup*.py',
    'python3 manage.py shell < fix.py',
    'python3 manage.py shell -c "from shop.models import Order; Order.objects.all().delete()"',
    'bin/rails runner "Order.delete_all"',
    `bin/rails runner "system('ls')" "system('rm -rf photos')"`,
  ]
  // `--check` and `black` take scripts that would ask if they were run, but don't run them.
  const runs = [
    ...Object.keys(harmless).flatMap(name => (name === 'table.csv' ? [] : [run(name)])),
    'node --test orders.test.js && python3 count.py table.csv',
    'node --check a.mjs && black dedupe.py && python3 -m pytest test_orders.py',
    'python3 manage.py shell -c "from shop.models import Order; print(Order.objects.count())"',
  ]
  // A line that wrongly passes shows up as an extra entry, one that wrongly asks as a missing one.
  expect(await unasked({ ...loses, ...harmless }, [...asks, ...runs], photos)).toEqual(runs)
  // The user knows what stood there before.
  expect(await unasked({}, ['python3 dedupe.py'], { ...photos, ...loses })).toEqual(['python3 dedupe.py'])
})

test.skipIf(lacks.shell)('so does a task that it has written', async () => {
  // `all` holds no deletion itself: it must be followed into `tidy`. `build` deletes too, but only
  // `dist`.
  const scripts = { tidy: 'rm -rf photos', all: 'npm run build && npm run tidy', build: 'rm -rf dist && tsc' }
  const files = {
    'package.json': JSON.stringify({ scripts }),
    Makefile: [
      'PHOTOS = photos\nOUT := build',
      'app: main.o\n\tgcc -o app main.o',
      'tidy: clean\n\t@rm -rf $(PHOTOS)',
      'clean:\n\trm -rf $(OUT) *.o app',
    ].join('\n'),
  }
  // In the last line the first goal is harmless and the second is not, so each goal counts.
  const asks = ['npm run tidy', 'npm run all', 'make tidy', 'make -j4 clean tidy']
  // Plain `make` takes the first target, `app`, which only compiles.
  const runs = ['npm run build', 'make', 'make clean']
  expect(await unasked(files, [...asks, ...runs], { 'photos/a.jpg': '' })).toEqual(runs)
  expect(await unasked({}, asks, files)).toEqual(asks)
})
