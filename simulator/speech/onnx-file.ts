// Writes ONNX files: neural networks as protocol buffer messages, given here as { field number: value or values }.

type Field = number | string | Uint8Array;

/** Types of the values in a network. */
export const FLOAT = 1;
export const INT64 = 7;
export const BOOL = 9;

interface Graph {
  nodes: Buffer[];
  constants?: Buffer[];
  inputs?: Buffer[];
  outputs: Buffer[];
}

/** A number is a whole number, a list of numbers is one too, and a message is a branch. */
type Attribute = number | number[] | Uint8Array;

function message(fields: Record<number, Field | readonly Field[]>): Buffer {
  const parts = Object.entries(fields).flatMap(([field, values]) =>
    [values].flat().flatMap(item => {
      if (typeof item === 'number') return [varint(Number(field) * 8), varint(item)];
      const bytes = Buffer.from(item);
      return [varint(Number(field) * 8 + 2), varint(bytes.length), bytes];
    }),
  );
  return Buffer.concat(parts);
}

function varint(number: number): Buffer {
  const bytes: number[] = [];
  let rest = BigInt.asUintN(64, BigInt(number));
  for (; rest > 127n; rest >>= 7n) bytes.push(Number(rest & 127n) | 128);
  return Buffer.from([...bytes, Number(rest)]);
}

/** The file of a network. */
export const model = (parts: Graph) => message({ 1: 8, 7: graph(parts), 8: message({ 2: 17 }) });

export const graph = ({ nodes, constants = [], inputs = [], outputs }: Graph) =>
  message({ 1: nodes, 2: 'tiny', 5: constants, 11: inputs, 12: outputs });

export const node = (type: string, inputs: string[], outputs: string[], attributes: Record<string, Attribute> = {}) =>
  message({ 1: inputs, 2: outputs, 4: type, 5: Object.entries(attributes).map(attribute) });

function attribute([name, setting]: [string, Attribute]): Buffer {
  if (Array.isArray(setting)) return message({ 1: name, 8: setting, 20: 7 });
  if (typeof setting === 'number') return message({ 1: name, 3: setting, 20: 2 });
  return message({ 1: name, 6: setting, 20: 5 });
}

/** An input or output. A size with a name is known only when the network runs. */
export function value(name: string, type: number, shape: (number | string)[]): Buffer {
  const sizes = shape.map(size => message(typeof size === 'number' ? { 1: size } : { 2: size }));
  return message({ 1: name, 2: message({ 1: message({ 1: type, 2: message({ 1: sizes }) }) }) });
}

const tensor = (name: string, type: number, array: Float32Array | BigInt64Array, shape: number[]) =>
  message({ 1: shape, 2: type, 8: name, 9: new Uint8Array(array.buffer) });

export const floats = (name: string, numbers: number[], shape: number[]) =>
  tensor(name, FLOAT, Float32Array.from(numbers), shape);

export const integers = (name: string, numbers: number[], shape: number[] = []) =>
  tensor(name, INT64, BigInt64Array.from(numbers, BigInt), shape);
