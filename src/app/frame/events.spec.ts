import { TestBed } from '@angular/core/testing';
import { Events } from './events';

it('emit() calls the other listeners even if one of them throws an error', () => {
  const events = TestBed.inject(Events);
  const heard: string[] = [];
  const reported = vi.spyOn(console, 'error').mockReturnValue();
  events.on('initDialog.closed', () => {
    throw new Error('broken listener');
  });
  const off = events.on('initDialog.closed', () => heard.push('first'));
  events.on('initDialog.closed', () => heard.push('second'));
  events.emit('initDialog.closed');
  off();
  events.emit('initDialog.closed');
  expect(heard).toEqual(['first', 'second', 'second']);
  expect(reported).toHaveBeenCalledTimes(2);
});
