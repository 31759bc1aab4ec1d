"""
The models that mark grid lines in the profiles of a picture's axis. Two of different make vote, so that they don't err
alike.
"""
import numpy as np
import torch
from torch import nn
from torch.nn import functional

from trainer import HALF, Examples, save_onnx

SAMPLES = 2048
PROFILES = 3


def layer(before, after, reach=5, spacing=1):
    return nn.Sequential(nn.Conv1d(before, after, reach, padding=spacing * (reach // 2), dilation=spacing, bias=False),
                         nn.BatchNorm1d(after), nn.ReLU())


def grouped(x, size):
    """Neighbouring samples become channels: the work shrinks, and no place is lost."""
    count, channels, length = x.shape
    return x.reshape(count, channels, length // size, size).transpose(2, 3).reshape(count, channels * size, length // size)


def ungrouped(x):
    return x.transpose(1, 2).reshape(-1, SAMPLES)


class GridNet(nn.Module):
    """Looks at ever larger stretches, then goes back into detail."""

    def __init__(self, widths=(32, 48, 64, 64)):
        super().__init__()
        self.narrowing = nn.ModuleList()
        before = PROFILES * 4
        for width in widths:
            self.narrowing.append(nn.Sequential(layer(before, width), layer(width, width)))
            before = width
        self.far = nn.ModuleList([layer(before, before, 3, spacing) for spacing in (1, 2, 4, 8, 16, 1)])
        self.widening = nn.ModuleList()
        for fine, coarse in reversed(list(zip(widths, widths[1:]))):
            self.widening.append(nn.Sequential(layer(coarse + fine, fine, 3), layer(fine, fine, 3)))
        self.marks = nn.Conv1d(widths[0], 4, 3, padding=1)
        nn.init.constant_(self.marks.bias, -2)

    def forward(self, feat):
        x = grouped(feat, 4)
        details = []
        for i, step in enumerate(self.narrowing):
            x = step(x if i == 0 else functional.max_pool1d(x, 2))
            details.append(x)
        for step in self.far:
            x = x + step(x)
        for step, detail in zip(self.widening, reversed(details[:-1])):
            x = step(torch.cat([functional.interpolate(x, scale_factor=2.0, mode='nearest'), detail], 1))
        return ungrouped(self.marks(x))


class SecondGridNet(nn.Module):
    """Keeps one scale and reaches far by looking at samples further and further apart."""

    def __init__(self, width=48):
        super().__init__()
        self.first = nn.Sequential(layer(PROFILES * 8, width, 3), layer(width, width, 3))
        self.far = nn.ModuleList([layer(width, width, 3, spacing) for spacing in (1, 2, 4, 8, 16, 32, 64, 1, 4, 16, 2, 1)])
        self.marks = nn.Conv1d(width, 8, 3, padding=1)
        nn.init.constant_(self.marks.bias, -2)

    def forward(self, feat):
        x = self.first(grouped(feat, 8))
        for step in self.far:
            x = x + step(x)
        return ungrouped(self.marks(x))


def marked(start, pitch, cells):
    """1 on each grid line, falling off within a sample or two."""
    place = torch.arange(SAMPLES, dtype=torch.float64)[None]
    start, pitch, cells = start[:, None], pitch[:, None], cells[:, None]
    line = torch.minimum(((place - start) / pitch).round().clamp(min=0), cells)
    return torch.exp(-0.5 * (place - start - line * pitch) ** 2).float()


class Grid:
    file = 'gridnet_v5.onnx'
    exporter = 'profiles'
    judged = 400
    pictures = False
    batch = 32
    net = GridNet

    def examples(self, seed):
        return Examples(self.exporter, seed, keep=20000, fresh=2)

    def loss(self, net, examples, random):
        records = torch.from_numpy(np.stack([record.view(np.float32) for record in examples.draw(random, self.batch)]))
        start, pitch, cells, pixel = records[:, :4].double().unbind(1)
        feat = records[:, 4:].reshape(-1, PROFILES, SAMPLES)
        mirrored = torch.from_numpy(random.random(self.batch) < 0.5)
        # A line is named by its place and half a pixel more, also after it has changed sides.
        target = marked(start - mirrored * pixel, pitch, cells)
        feat = torch.where(mirrored[:, None, None], feat.flip(2), feat)
        target = torch.where(mirrored[:, None], target.flip(1), target)
        noisy = torch.from_numpy(random.random((self.batch, PROFILES, 1)) < 0.2)
        feat = feat + noisy * torch.randn_like(feat) * 0.08
        with torch.autocast('cpu', dtype=torch.bfloat16, enabled=HALF):
            marks = net(feat.float())
        return functional.binary_cross_entropy_with_logits(marks.float(), target)

    def figures(self, net, records):
        lines = found = between = false = 0
        for record in records:
            values = torch.from_numpy(record.view(np.float32).copy())
            marks = torch.sigmoid(net(values[4:].reshape(1, PROFILES, SAMPLES)))[0]
            target = marked(*values[:3, None].double())[0]
            # The engine counts a line from this much on.
            lines += (target > 0.7).sum().item()
            found += ((target > 0.7) & (marks >= 0.3)).sum().item()
            between += (target < 0.05).sum().item()
            false += ((target < 0.05) & (marks >= 0.3)).sum().item()
        return {'grid lines marked': round(100 * found / lines, 2), 'marks beside them': round(100 * false / between, 3)}

    def save(self, net, path):
        save_onnx(net, torch.zeros(1, PROFILES, SAMPLES), path, input_names=['feat'], output_names=['prof'])


class SecondGrid(Grid):
    file = 'gridnet_v3.onnx'
    net = SecondGridNet
