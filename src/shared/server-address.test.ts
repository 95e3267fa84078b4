import { expect, test } from 'vitest';
import { originsIn, serverAddress } from './server-address';

test.each([
  ['http://192.168.0.7:5190/', 'http://192.168.0.7:5190'],
  ['http://172.31.0.1', 'http://172.31.0.1'],
  [' https://studio.example/ ', 'https://studio.example'],
])('%j is a server', (text, origin) => {
  expect(serverAddress(text)).toBe(origin);
});

test.each([
  ['http://172.32.0.1', '외부 서버는 HTTPS'],
  ['http://192.168.0.7.example.com', '외부 서버는 HTTPS'],
  ['ftp://localhost', '외부 서버는 HTTPS'],
  ['https://me:secret@studio.example', '서버의 기본 주소만'],
  ['https://studio.example/?to=1', '서버의 기본 주소만'],
  ['studio', '서버의 기본 주소만'],
])('%j is none', (text, sentence) => {
  expect(() => serverAddress(text)).toThrow(sentence);
});

test('a setting of the build may write a slash after a server, or name none', () => {
  expect(originsIn('https://a.example/ http://10.0.0.2:5190, http://b.example//')).toEqual([
    'https://a.example',
    'http://10.0.0.2:5190',
    'http://b.example',
  ]);
  expect(originsIn('')).toEqual([]);
});
