/*
 * Keeps the points with their ledger in the phone's storage and shows them on a page of their own.
 * Each reading goes through `readPoints`, which first makes sure that there is a record, so the
 * balance shown here and on the account page comes from one place.
 */
import { html, render } from 'lit-html';
import * as v from 'valibot';
import { byId, onPress } from '../../shell/dom.ts';
import { closeLayer, openLayer } from '../../shell/layers.ts';
import { listOf, maybe } from '../../shell/lenient.ts';
import { services } from '../../shell/services.ts';
import { changeRecord, readRecord } from '../../shell/storage.ts';
import { dayAndTime } from '../../shell/time-text.ts';

const POINTS = 'zqlt_points';
const GIFT = 100;

const text = v.fallback(v.string(), '');
const number = maybe(v.number());

const PointsEntry = v.looseObject({ type: text, amount: number, note: text, ts: number, balance: number });
type PointsEntry = v.InferOutput<typeof PointsEntry>;

/**
 * The balance has to be a number, or the whole record counts as unreadable: a text such as "260"
 * fails. A damaged ledger merely becomes empty and leaves the balance alone.
 */
const PointsStore = v.looseObject({
  points: v.number(),
  /** Newest first. */
  ledger: v.fallback(listOf(PointsEntry), []),
});
type PointsStore = v.InferOutput<typeof PointsStore>;

const TYPES = new Map([
  ['grant', '赠送'],
  ['earn', '收入'],
  ['spend', '消费'],
]);

/** Everybody starts with a gift. */
const firstGrant = (): PointsStore => ({
  points: GIFT,
  ledger: [{ type: 'grant', amount: GIFT, note: '新用户注册赠送', ts: Date.now(), balance: GIFT }],
});

export function readPoints(): PointsStore {
  // Books the gift only when no readable record is there, so reading again doesn't grant it twice.
  changeRecord(POINTS, PointsStore, (known) => (known ? null : firstGrant()));
  // If the gift couldn't be stored, people still see 100 points.
  return readRecord(POINTS, PointsStore) ?? firstGrant();
}

export function openPoints(): void {
  const { points, ledger } = readPoints();
  byId('ptcPoints', HTMLElement).textContent = String(points);
  const nothing = html`<li class="row soft">暂无积分记录</li>`;
  render(ledger.length ? ledger.map(booking) : nothing, byId('ptcLedger', HTMLElement));
  // The reading above may just have created the record, and the account page should show the same
  // figure.
  services.refreshMyPage?.();
  openLayer('ptcPage');
}

/**
 * Only gains get a plus sign; a spending of -30 is shown as it is. An unknown type appears under
 * its stored name, and an entry without a time leaves that place blank.
 */
const booking = ({ type, amount = 0, note, ts, balance }: PointsEntry) => html`
  <li class="row">
    <div><b>${note}</b><span class="soft">${TYPES.get(type) ?? type} ｜ ${ts ? dayAndTime(new Date(ts)) : ''}</span></div>
    <div>
      <b class=${amount > 0 ? 'in' : ''}>${amount > 0 ? `+${amount}` : amount}</b>
      ${balance !== undefined ? html`<span class="soft">余额 ${balance}</span>` : ''}
    </div>
  </li>`;

const closePoints = (): void => closeLayer('ptcPage');

export function startPoints(): void {
  onPress('ptcBack', closePoints);
}
