import { expect, test } from 'vitest';
import { leadsTo, linksIn } from './links.ts';
import { picturesIn, titleOf } from './note.ts';

const HOST = 'pictures.example';
const ID = `1040g${'a1'.repeat(12)}`;
const OTHER = `1040g${'b2'.repeat(12)}`;

test('a shared text holds its link alone, and only true hosts count as the app', () => {
  expect(linksIn('看这个 https://share.example/a/1?x=2；复制 http://b.example/c; 完')).toEqual([
    'https://share.example/a/1?x=2',
    'http://b.example/c',
  ]);
  const links = ['https://m.share.example/a', 'https://share.example.evil.example/a', 'https://:'];
  expect(links.map((link) => leadsTo(['share.example'], link))).toEqual([true, false, false]);
});

test('a picture that a note names twice is one, best link first; comments bring none', () => {
  const page = String.raw`"imageList":[{"infoList":[{"url":"http:\u002F\u002Fcut.example\/${ID}!small"},
    {"url":"//cut.example/${ID}!large"}]},{"fileId":"${ID}"},{"url":"file:///data/secret.png"},
    {"urlDefault":"https://cut.example/${OTHER}"},"comments",{"url":"https://cut.example/comment"}]`;
  expect(picturesIn(page, HOST)).toEqual([
    [
      `https://${HOST}/${ID}?imageView2/2/w/2880/format/jpg`,
      `https://${HOST}/${ID}`,
      `https://cut.example/${ID}!small`,
      `https://cut.example/${ID}!large`,
    ],
    [`https://cut.example/${OTHER}`],
  ]);
});

test('without a list, what the page tells other sites counts, then what it shows', () => {
  const meta = `<meta content='https://a.example/1' property="og:image"><meta name="twitter:image" content="https://a.example/2">`;
  const shown = '<img class="x" src="https://a.example/3"><img src="https://a.example/avatar/4">';
  expect(picturesIn(`${meta}${shown}`, HOST)).toEqual([['https://a.example/2'], ['https://a.example/1']]);
  expect(picturesIn(shown, HOST)).toEqual([['https://a.example/3']]);
});

test('the app’s name is no part of a title', () => {
  const titles = ['小蘑菇 &amp; 朋友 - 小红书', '小红书', '拼豆-小蘑菇'];
  expect(titles.map((title) => titleOf(`<head><TITLE data-x>${title}\n</TITLE>`))).toEqual([
    '小蘑菇 & 朋友',
    '',
    '拼豆-小蘑菇',
  ]);
});
