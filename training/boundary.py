"""
The models that tell which cells of a lattice belong to the chart: one answers a mask on a canvas of fixed size, the
other a score per column and per row. Both are the same network.
"""
from pathlib import Path

import numpy as np
import torch
from torch import nn
from torch.nn import functional

from trainer import HALF, Examples, save_onnx

CHANNELS = 11
# The exporter sends these; the others say where a cell lies, and follow from the canvas.
SENT = [0, 1, 2, 3, 4, 5, 6, 10]
INSIDE_LATTICE, COLUMN, ROW = 7, 8, 9
CANVAS = 160
COLUMNS, ROWS = 0, 1


class LineLayer(nn.Module):
    """One step along the columns (rows), each seen as one vector."""

    def __init__(self, before, after, reach=3, spacing=1):
        super().__init__()
        self.look = nn.Conv1d(before, after, reach, padding=spacing * (reach // 2), dilation=spacing, bias=False)
        self.norm = nn.BatchNorm1d(after)

    def forward(self, x, exists):
        return torch.relu(self.norm(self.look(x))) * exists


class LineJudge(nn.Module):
    """From what is known of each column (row) to one score per column (row)."""

    def __init__(self, inputs, width=64):
        super().__init__()
        self.first = LineLayer(inputs, width, 1)
        self.wider = nn.ModuleList([LineLayer(width, width, 3, spacing) for spacing in (1, 2, 4, 8, 16, 32, 1, 2)])
        self.score = nn.Conv1d(width, 1, 1)

    def forward(self, x, exists):
        x = self.first(x, exists)
        for layer in self.wider:
            x = x + layer(x, exists)
        return self.score(x)


class BoundaryNet(nn.Module):
    def __init__(self, width=16):
        super().__init__()
        self.looks = nn.ModuleList()
        self.norms = nn.ModuleList()
        before = CHANNELS
        for spacing in (1, 1, 2, 4):
            self.looks.append(nn.Conv2d(before, width, 3, padding=spacing, dilation=spacing, bias=False))
            self.norms.append(nn.BatchNorm2d(width))
            before = width
        summary = 2 * width + 2
        self.guess = nn.ModuleList([LineJudge(summary), LineJudge(summary)])
        self.decide = nn.ModuleList([LineJudge(summary + 2 * width + 1), LineJudge(summary + 2 * width + 1)])

    def lines(self, feat):
        """Scores per column and per row, and the first guess of both."""
        exists = feat[:, INSIDE_LATTICE:INSIDE_LATTICE + 1]
        x = feat
        for i, (look, norm) in enumerate(zip(self.looks, self.norms)):
            seen = torch.relu(norm(look(x))) * exists
            x = seen if i < 2 else x + seen
        there, summary = [], []
        for across, place in ((2, COLUMN), (3, ROW)):
            line = exists.amax(across)
            count = exists.sum(across).clamp(min=1)
            position = feat[:, place:place + 1].amax(across)
            there.append(line)
            mean = x.sum(across, dtype=torch.float32) / count
            summary.append(torch.cat([mean, x.amax(across).float(), position, line], 1))
        guesses = [self.guess[i](summary[i], there[i]) for i in (COLUMNS, ROWS)]

        scores = []
        for i, across in ((COLUMNS, 2), (ROWS, 3)):
            # A second look at each column, at those cells only whose rows are believed to be inside; and vice versa.
            belief = (torch.sigmoid(guesses[1 - i].float()) * there[1 - i]).unsqueeze(5 - across)
            weighed = x * belief.to(x.dtype)
            mean = weighed.sum(across, dtype=torch.float32) / belief.sum(across).clamp(min=0.5)
            known = [summary[i], mean, guesses[i].float() * 0.2, weighed.amax(across).float()]
            scores.append(self.decide[i](torch.cat(known, 1), there[i]))
        beyond = [(1 - line) * 20 for line in there]
        settle = lambda pair: [(score.float() * line - far)[:, 0] for score, line, far in zip(pair, there, beyond)]
        return settle(scores), settle(guesses)

    def forward(self, feat):
        """A cell is inside when its column and its row are: always a clean rectangle."""
        (columns, rows), _ = self.lines(feat)
        return torch.minimum(columns.unsqueeze(1), rows.unsqueeze(2))


class BoundaryLines(nn.Module):
    def __init__(self, net):
        super().__init__()
        self.net = net

    def forward(self, feat):
        (columns, rows), _ = self.net.lines(feat)
        return columns, rows


class Lattice:
    """The cells of one picture, with the first and last column and row of its chart."""

    def __init__(self, record):
        height, width, *edges = record[:12].view(np.int16)
        self.cells = record[12:].reshape(len(SENT), height, width)
        self.edges = [list(edges[:2]), list(edges[2:])]

    def without(self, axis, start, count):
        """Cuts lines out, as if the picture had never had them."""
        if count > 0:
            self.cells = np.delete(self.cells, np.s_[start:start + count], axis=2 - axis)
            self.edges[axis] = [edge - count if edge >= start + count else min(edge, start) for edge in self.edges[axis]]
        return self

    def vary(self, random):
        """Other margins, a smaller middle, mirrored, on its side, other colours: the same chart many times anew."""
        for axis in (COLUMNS, ROWS):
            first, last = self.edges[axis]
            # One line outside stays, since a margin of a few pixels already makes one.
            if first > 1 and random.random() < 0.5:
                self.without(axis, 0, int(random.integers(0, first)))
            after = self.cells.shape[2 - axis] - 1 - self.edges[axis][1]
            if after > 1 and random.random() < 0.5:
                cut = int(random.integers(0, after))
                self.without(axis, self.cells.shape[2 - axis] - cut, cut)
            first, last = self.edges[axis]
            keep = int(random.integers(14, 40))
            if last - first + 1 > keep and random.random() < 0.7:
                self.without(axis, first + int(random.integers(3, keep - 3)), last - first + 1 - keep)
            if random.random() < 0.5:
                self.cells = np.flip(self.cells, 2 - axis)
                size = self.cells.shape[2 - axis]
                self.edges[axis] = [size - 1 - edge for edge in reversed(self.edges[axis])]
        if random.random() < 0.5:
            self.cells = self.cells.swapaxes(1, 2)
            self.edges.reverse()
        if random.random() < 0.3:
            self.cells = self.cells[[*random.permutation(3), *range(3, len(SENT))]]
        return self


def canvas_of(lattices):
    """The engine's input for some lattices, their true columns and rows, and how much each of those counts."""
    height = max(lattice.cells.shape[1] for lattice in lattices)
    width = max(lattice.cells.shape[2] for lattice in lattices)
    feat = np.zeros((len(lattices), CHANNELS, height, width), np.float32)
    truth = [np.zeros((len(lattices), size), np.float32) for size in (width, height)]
    weight = [np.zeros((len(lattices), size), np.float32) for size in (width, height)]
    for i, lattice in enumerate(lattices):
        _, rows, columns = lattice.cells.shape
        feat[i, SENT, :rows, :columns] = lattice.cells / 255
        feat[i, INSIDE_LATTICE, :rows, :columns] = 1
        feat[i, COLUMN, :rows, :columns] = np.arange(columns) / max(1, columns - 1)
        feat[i, ROW, :rows, :columns] = np.arange(rows)[:, None] / max(1, rows - 1)
        for axis, size in ((COLUMNS, columns), (ROWS, rows)):
            first, last = lattice.edges[axis]
            truth[axis][i, first:last + 1] = 1
            weight[axis][i, :size] = 1
            # The two lines on either side of a true edge decide everything.
            for edge in (first, last + 1):
                weight[axis][i, max(0, edge - 2):min(size, edge + 2)] = 5
    return torch.from_numpy(feat), [torch.from_numpy(t) for t in truth], [torch.from_numpy(w) for w in weight]


class Boundary:
    file = 'boundary_v5.onnx'
    lines_file = 'gridcrop_v1.onnx'
    exporter = 'boundary'
    judged = 300
    pictures = True
    batch = 8
    net = BoundaryNet

    def examples(self, seed):
        return Examples(self.exporter, seed, keep=12000, fresh=0.5)

    def loss(self, net, examples, random):
        # Lattices of like size together waste no work on empty canvas.
        some = sorted(examples.draw(random, 4 * self.batch), key=len)
        start = int(random.integers(0, 3 * self.batch + 1))
        feat, truth, weight = canvas_of([Lattice(record).vary(random) for record in some[start:start + self.batch]])
        with torch.autocast('cpu', dtype=torch.bfloat16, enabled=HALF):
            scores, guesses = net.lines(feat.contiguous(memory_format=torch.channels_last))
        loss = 0
        for answers, share in ((scores, 1), (guesses, 0.3)):
            for answer, target, counts in zip(answers, truth, weight):
                wrong = functional.binary_cross_entropy_with_logits(answer, target, reduction='none')
                loss = loss + share * ((wrong * counts).sum(1) / counts.sum(1)).mean()
        return loss

    def figures(self, net, records):
        exact = near = 0
        for record in records:
            feat, truth, _ = canvas_of([Lattice(record)])
            scores, _ = net.lines(feat)
            wrong = max(((score > 0) != (target > 0)).sum().item() for score, target in zip(scores, truth))
            exact += wrong == 0
            near += wrong <= 1
        share = lambda hits: round(100 * hits / len(records), 1)
        return {'charts with every column and row right': share(exact), 'at most one column and row wrong': share(near)}

    def save(self, net, path):
        feat = torch.zeros(1, CHANNELS, CANVAS, CANVAS)
        feat[:, INSIDE_LATTICE] = 1
        save_onnx(net, feat, path, input_names=['feat'], output_names=['mask'])
        save_onnx(BoundaryLines(net), feat[:, :, :40, :50].contiguous(), Path(path).with_name(self.lines_file),
                  input_names=['feat'], output_names=['col_logits', 'row_logits'],
                  dynamic_axes={'feat': {2: 'rows', 3: 'columns'}, 'col_logits': {1: 'columns'}, 'row_logits': {1: 'rows'}})
