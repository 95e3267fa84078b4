// Compiles the signal kernel and puts its code, as text, beside the module that runs it.
import { readFileSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import asc from 'assemblyscript/asc';

/**
 * Both paths are relative to the working directory, so the script has to start in the project's
 * root.
 */
const source = 'kernel/dsp.ts';
export const kernelModule = 'src/speech/sound/dsp-kernel-code.ts';

/** The source of `kernelModule`. */
export async function compileKernel() {
  // Filled by `writeFile` below: the compiler's output stays in memory and no dsp.wasm reaches the
  // disk.
  let code = '';
  const { error, stderr } = await asc.main(
    [source, '--outFile', 'dsp.wasm', '-Ospeed', '--noAssert', '--runtime', 'stub', '--enable', 'simd'],
    {
      // Null tells the compiler that a file doesn't exist; only the kernel's source can be read.
      readFile: name => (name === source ? readFileSync(source, 'utf8') : null),
      writeFile: (_name, contents) => {
        code = Buffer.from(contents).toString('base64');
      },
      listFiles: () => [],
    },
  );
  if (error) throw new Error(`${source} doesn't compile.\n${stderr}`);
  return `/** The signal kernel, made from ${source} by \`node scripts/kernel.mjs\`: WebAssembly as base64. */\nexport const kernelCode =\n  '${code}';\n`;
}

// Writes only when run as a script; an importer can call `compileKernel` and leave the module
// untouched.
if (process.argv[1] === fileURLToPath(import.meta.url)) writeFileSync(kernelModule, await compileKernel());
